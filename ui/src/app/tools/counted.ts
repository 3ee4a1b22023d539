/** For `t`: the count picks the plural form, and stands in the text as people write large numbers. */
export const counted = (count: number, replacements: Record<string, string> = {}) => ({
  count,
  replace: { ...replacements, count: count.toLocaleString() },
});
