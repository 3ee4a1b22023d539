/** The colour tones that all pages share, and how a component carries one. */
export const TONES = ['cyan', 'green', 'green-soft', 'amber', 'red', 'violet', 'soft', 'muted'] as const;
export type Tone = (typeof TONES)[number];

export const toneName = (tone?: string): Tone => TONES.find((known) => known === tone) ?? 'cyan';
/** Sets the tone of an element and of what it holds. */
export const toneClass = (tone?: string): string => `q-tone--${toneName(tone)}`;
/** Writes the element's own text in the tone as well. */
export const tintedToneClass = (tone?: string): string => `${toneClass(tone)} q-tinted`;

export const classNames = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(' ');
