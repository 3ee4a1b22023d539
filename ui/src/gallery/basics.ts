/** Shared by all samples. */
export const nothing = (): void => {};
export const line = { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: 10 } as const;
