const SEPARATE_FACTOR = 'Gdk/WindowScalingFactor';

/**
 * The scale that the desktop wants, from its resources and its settings for GTK programs. Most desktops store it as the
 * resolution of text, where 96 dots per inch are normal size. Xfce has a factor for whole windows besides, which others
 * already include in the resolution.
 */
export function displayScale(resources: string, settings: Buffer): number {
  const dots = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96);
  const at = settings.includes('Gdk/UnscaledDPI') ? -1 : settings.indexOf(SEPARATE_FACTOR);
  // The name is padded to a multiple of four bytes. A serial number follows, then the value.
  const factor = at < 0 ? 1 : settings.readInt32LE(at + Math.ceil(SEPARATE_FACTOR.length / 4) * 4 + 4);
  return Math.max(1, Math.round((dots / 96) * factor * 100) / 100);
}
