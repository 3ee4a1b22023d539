/** The colour tones of all pages, and the classes that apply them. */
export const TONES = ['cyan', 'green', 'green-soft', 'amber', 'red', 'violet', 'soft', 'muted'] as const;
export type Tone = (typeof TONES)[number];

const toneName = (tone?: string): Tone => TONES.find((known) => known === tone) ?? 'cyan';
/** Sets the tone of an element and its content. */
export const toneClass = (tone?: string): string => `q-tone--${toneName(tone)}`;
/** Also shows the element's text in the tone. */
export const tintedToneClass = (tone?: string): string => `${toneClass(tone)} q-tinted`;

export const classNames = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(' ');
