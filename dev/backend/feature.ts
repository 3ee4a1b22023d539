import type { EndpointResponse } from '../../contract/index.ts';
import type * as features from './features.ts';
import type { Rule } from './rules.ts';
import type { Store, World } from './world.ts';

/** What a feature's file exports; each part may be missing. */
export interface Feature {
  /** What the feature remembers over a restart, as plain JSON. Handlers find it as `world.store.<feature>`. */
  stored?(now: number): unknown;
  /** What it forgets when the backend ends. Handlers find it as `world.running.<feature>`. */
  running?(): unknown;
  /** The answers to its calls. */
  routes?: object;
  /** States to start in, by name. Several features may have a part in the same scene. */
  scenes?: Record<string, Scene>;
  /** Runs whenever a scene begins. */
  begin?(world: World): void;
  /** What tests and demonstrations can do, as `backend.<feature>.<name>(...)`; plain JSON goes in and out. */
  control?(world: World): Record<string, (...args: never[]) => unknown>;
}

/** What differs from one account on a quiet day, and how requests are met there. */
export interface Scene {
  store?(now: number): Partial<Store>;
  rules?: Rule[];
}

/** A handler for each call of a table. It may take its time, and throws a `Refusal` to fail. */
export type Routes<Calls> = {
  [Call in keyof Calls]: Calls[Call] extends (...sent: infer Sent) => infer Answer
    ? (world: World, ...sent: Sent) => Reply<Answer> | Promise<Reply<Answer>>
    : never;
};
/** A whole `EndpointResponse` is for what is no JSON, such as a picture. */
type Reply<Answer> = Answer | { error: string } | EndpointResponse;

type Features = typeof features;

/** What the functions give that features export under this name, by feature. */
export type PartsOf<Part extends keyof Feature> = {
  [Name in keyof Features]: Features[Name] extends Record<Part, (...args: never[]) => infer Given> ? Given : undefined;
};

/** The names in the tables that features export under this name. */
export type NamesIn<Part extends keyof Feature> = {
  [Name in keyof Features]: Features[Name] extends Record<Part, infer Table> ? keyof Table : never;
}[keyof Features];
