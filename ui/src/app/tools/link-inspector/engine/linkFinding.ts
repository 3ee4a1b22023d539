import type english from '../../../../../locales/en.json';
import type { TextKey } from '../../../i18n.ts';
import type { FindingIconId } from '../../findings/findingIcon.ts';
import { type Concern, type LinkFinding, makeFinding } from '../../findings/findings.ts';

type FindingTexts = typeof english.links.findings;
type TextOf<Id extends keyof FindingTexts> = keyof FindingTexts[Id] & string;

interface FindingOptions<Id extends keyof FindingTexts> {
  args?: LinkFinding['args'];
  title?: TextOf<Id>;
  detail?: TextOf<Id>;
}

/** Creates a finding. Its texts are in the catalogue under `links.findings.<id>`. */
export function linkFinding<Id extends keyof FindingTexts>(
  id: Id,
  concern: Concern,
  icon: FindingIconId,
  options: FindingOptions<Id> = {},
): LinkFinding {
  const { args, title = 'title', detail = 'detail' } = options;
  const key = (text: string) => `links.findings.${id}.${text}` as TextKey;
  return makeFinding(id, concern, icon, key(title), key(detail), args);
}
