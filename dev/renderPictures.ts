/**
 * Renders the host's pictures from their drawings: `npx node dev/renderPictures.ts`.
 *
 * A headless browser paints all drawings at their final sizes, so that lines on the pixel grid stay sharp, and returns
 * the pictures in the text of the page.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { findBrowser } from '../platform/browser.ts';

const res = join(import.meta.dirname, '..', 'res');
const sources = join(res, 'src');

/** The menu is drawn by the desktop, whose theme may differ from the client's: each colour is legible on both. */
const MENU_INKS = { dark: '#8b9aa8', light: '#5f6e7b' };

interface Picture {
  file: string;
  svg: string;
  size: number;
}

const picture = (file: string, source: string, size: number, ink = 'currentColor'): Picture => ({
  file,
  svg: readFileSync(join(sources, source), 'utf8').replaceAll('currentColor', ink),
  size,
});

const menuPictures = readdirSync(join(sources, 'tray-menu')).flatMap((source) => {
  const name = source.replace('.svg', '');
  const inks = name.startsWith('dot-')
    ? [['', 'currentColor']]
    : Object.entries(MENU_INKS).map(([ink, colour]) => [`-${ink}`, colour]);
  return inks.flatMap(([suffix, ink]) => [
    picture(`tray-menu/${name}${suffix}.png`, `tray-menu/${source}`, 16, ink),
    picture(`tray-menu/${name}${suffix}@2x.png`, `tray-menu/${source}`, 32, ink),
  ]);
});
const trayPictures = readdirSync(join(sources, 'tray')).map((source) =>
  picture(`${source.replace('.svg', '')}-tray.png`, `tray/${source}`, 48),
);
/** Pictures of the assistant, for the pages. */
const zivraPictures = ['idle', 'thinking', 'writing'].map((state) =>
  picture(`../ui/assets/zivra_${state}_transparent.png`, `zivra/${state}.svg`, 192),
);
const pictures = [picture('app_icon.png', 'app_icon.svg', 512), ...zivraPictures, ...trayPictures, ...menuPictures];

for (const [at, png] of paint(pictures).entries()) {
  const file = join(res, pictures[at]?.file ?? '');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, png);
}
console.log(`${pictures.length} pictures in ${relative(process.cwd(), res) || '.'}`);

function paint(all: Picture[]): Buffer[] {
  const dir = mkdtempSync(join(tmpdir(), 'pictures-'));
  const images = all.map(({ svg, size }) => {
    const address = `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
    return `<img width="${size}" height="${size}" src="${address}">`;
  });
  const page = `<body>${images.join('')}<script>
    onload = () => {
      for (const image of document.images) {
        const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height });
        canvas.getContext('2d').drawImage(image, 0, 0, image.width, image.height);
        image.src = canvas.toDataURL();
      }
    };
  </script>`;
  try {
    writeFileSync(join(dir, 'page.html'), page);
    const flags = ['--headless', '--dump-dom', `--user-data-dir=${join(dir, 'profile')}`];
    if (process.getuid?.() === 0) flags.push('--no-sandbox');
    const dom = execFileSync(findBrowser(), [...flags, join(dir, 'page.html')], {
      encoding: 'utf8',
      maxBuffer: 64 * 1024 * 1024,
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    return [...dom.matchAll(/data:image\/png;base64,([^"]+)/g)].map((match) => Buffer.from(match[1] ?? '', 'base64'));
  } finally {
    rmSync(dir, { recursive: true, force: true });
  }
}
