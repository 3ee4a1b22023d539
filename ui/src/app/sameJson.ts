/** Whether two values have the same JSON. Ignores the order of their fields. */
export const sameJson = (one: unknown, other: unknown): boolean =>
  one === other || stableJson(one) === stableJson(other);

const stableJson = (value: unknown): string =>
  JSON.stringify(value ?? null, (_, part) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
