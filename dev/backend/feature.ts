import type { EndpointResponse } from '../../contract/index.ts';
import type * as features from './features.ts';
import type { Rule } from './rules.ts';
import type { Store, World } from './world.ts';

/** What the file of a feature exports; every part is optional. */
export interface Feature {
  /** The state that survives a restart, as plain JSON. Handlers find it as `world.store.<feature>`. */
  stored?(now: number): unknown;
  /** The state that is lost when the backend ends. Handlers find it as `world.running.<feature>`. */
  running?(): unknown;
  /** The answers to its calls. */
  routes?: object;
  /** Initial states, by name. Several features may contribute to the same scene. */
  scenes?: Record<string, Scene>;
  /** Runs whenever a scene starts. */
  begin?(world: World): void;
  /**
   * Functions for tests and demonstrations, called as `backend.<feature>.<name>(...)`; they take and return plain JSON.
   */
  control?(world: World): Record<string, (...args: never[]) => unknown>;
}

/** How a scene differs from the default state (one account, nothing unusual), and the rules that apply in it. */
export interface Scene {
  store?(now: number): Partial<Store>;
  rules?: Rule[];
}

/** A handler for each call of a table. It may be asynchronous, and throws a `Refusal` to fail. */
export type Routes<Calls> = {
  [Call in keyof Calls]: Calls[Call] extends (...sent: infer Sent) => infer Answer
    ? (world: World, ...sent: Sent) => Reply<Answer> | Promise<Reply<Answer>>
    : never;
};
/** A complete `EndpointResponse` is only needed for content other than JSON, such as an image. */
type Reply<Answer> = Answer | { error: string } | EndpointResponse;

type Features = typeof features;

/** The return types of the functions that features export under this name, by feature. */
export type PartsOf<Part extends keyof Feature> = {
  [Name in keyof Features]: Features[Name] extends Record<Part, (...args: never[]) => infer Given> ? Given : undefined;
};

/** The keys of the tables that features export under this name. */
export type NamesIn<Part extends keyof Feature> = {
  [Name in keyof Features]: Features[Name] extends Record<Part, infer Table> ? keyof Table : never;
}[keyof Features];
