/** The value that this share of the values does not exceed, rounded. */
export const percentile = (values: number[], share: number): number => {
  const sorted = values.toSorted((a, b) => a - b);
  return Math.round(sorted[Math.ceil(sorted.length * share) - 1] ?? 0);
};

export const median = (values: number[]): number => percentile(values, 0.5);
