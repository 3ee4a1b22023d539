/** Options of `t` for a text with a count, which is shown with separators for thousands. */
export const counted = (count: number, replacements: Record<string, string> = {}) => ({
  count,
  replace: { ...replacements, count: count.toLocaleString() },
});
