import type { Feature, NamesIn } from './feature.ts';
import * as features from './features.ts';
import type { Rule } from './rules.ts';
import type { Store } from './world.ts';

/** The names of all scenes that the features define. */
export type SceneName = NamesIn<'scenes'>;

const scenesOf = (name: string) => Object.values<Feature>(features).flatMap(({ scenes }) => scenes?.[name] ?? []);

/** Throws when no feature has such a scene. */
export function sceneCalled(name: string): SceneName {
  if (scenesOf(name).length > 0) return name as SceneName;
  const names = new Set(Object.values<Feature>(features).flatMap(({ scenes = {} }) => Object.keys(scenes)));
  throw new Error(`Unknown scene "${name}". Choose one of: ${[...names].join(', ')}.`);
}

/** Creates the initial state of a scene. */
export function setScene(name: SceneName, now: number): { store: Store; rules: Rule[] } {
  const scenes = scenesOf(name);
  const quietDay = Object.entries<Feature>(features).map(([feature, { stored }]) => [feature, stored?.(now)]);
  return structuredClone({
    store: Object.assign(Object.fromEntries(quietDay), ...scenes.map(({ store }) => store?.(now))),
    rules: scenes.flatMap(({ rules = [] }) => rules),
  });
}
