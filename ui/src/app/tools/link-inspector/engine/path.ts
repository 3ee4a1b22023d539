/** Inspects the path and the query of an address. */
import type { LinkFinding } from '../../findings/findings.ts';
import { linkFinding } from './linkFinding.ts';
import { graphemes, hasFewerGraphemes, percentDecoded } from './text.ts';

/** Empty if the system is unknown. */
export type LinkPlatform = 'windows' | 'mac' | 'linux' | '';

/** If an extension belongs to several systems, findings name the first one. */
const PROGRAM_ENDINGS = [
  {
    system: 'windows',
    name: 'Windows',
    endings: ['exe', 'msi', 'msix', 'appx', 'scr', 'bat', 'cmd', 'vbs', 'ps1', 'hta', 'jar'],
  },
  { system: 'linux', name: 'Linux', endings: ['sh', 'run', 'deb', 'rpm', 'appimage', 'jar'] },
  { system: 'mac', name: 'macOS', endings: ['dmg', 'pkg'] },
];

export function pathFindings(pathPart: string, platform: LinkPlatform): LinkFinding[] {
  const path = pathPart.split(/[?#]/, 1)[0] ?? '';
  const findings = hasManyEscapes(path) ? [linkFinding('encodedPath', 'notice', 'eye-off')] : [];
  const file = percentDecoded(path).split('/').findLast(Boolean) ?? '';
  const ending = file.includes('.') ? (file.split('.').findLast(Boolean) ?? '').toLowerCase() : '';
  const download = downloadFinding(ending, platform);
  return download ? [...findings, download] : findings;
}

/**
 * Each escape consists of three characters. Letters of other alphabets don't count: browsers escape them in every
 * address that is copied.
 */
function hasManyEscapes(path: string): boolean {
  if (!path.includes('%') || hasFewerGraphemes(path, 25)) return false;
  const escapes = path.match(/%[0-7]/g) ?? [];
  return (escapes.length * 3) / graphemes(path).length > 0.3;
}

function downloadFinding(ending: string, platform: LinkPlatform): LinkFinding | null {
  switch (ending) {
    case 'mobileconfig':
      return linkFinding('profile', 'danger', 'cog');
    case 'ipa':
      return linkFinding('download', platform ? 'notice' : 'warning', 'app-window', {
        title: 'titleIpa',
        detail: 'detailIpa',
      });
    case 'apk':
      return linkFinding('download', 'notice', 'app-window', { title: 'titleApk', detail: 'detailApk' });
    case 'zip':
    case 'rar':
    case '7z':
      return linkFinding('download', 'notice', 'file-archive', { title: 'titleArchive', detail: 'detailArchive' });
    default:
      return programFinding(ending, platform);
  }
}

function programFinding(ending: string, platform: LinkPlatform): LinkFinding | null {
  const makers = PROGRAM_ENDINGS.filter(({ endings }) => endings.includes(ending));
  const [first] = makers;
  if (!first) return null;
  if (!platform)
    return linkFinding('download', 'notice', 'monitor', { title: 'titleProgram', detail: 'detailProgram' });
  if (makers.some(({ system }) => system === platform)) {
    return linkFinding('download', 'warning', 'monitor', { title: 'titleProgramHere', detail: 'detailProgramHere' });
  }
  const args = { system: first.name };
  const texts = { title: 'titleProgramElsewhere', detail: 'detailProgramElsewhere' } as const;
  return linkFinding('download', 'notice', 'monitor', { ...texts, args });
}
