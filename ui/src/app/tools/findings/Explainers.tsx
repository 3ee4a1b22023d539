import { useTranslation } from 'react-i18next';
import type english from '../../../../locales/en.json';
import type { TextKey } from '../../i18n.ts';
import type { IconComponent } from '../../kit/icons.ts';
import { TkPanel, TkSectionLabel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from './FindingRow.tsx';

interface ExplainersProps<Texts extends 'links' | 'tls'> {
  /** The section of the catalogue with the tool's texts. */
  of: Texts;
  /** One icon for each row, in the order of the rows. */
  icons: Record<Exclude<keyof (typeof english)[Texts]['explainer'], 'title'>, IconComponent>;
}

/** Explains what a tool checks, for as long as there is no result. */
export function Explainers<Texts extends 'links' | 'tls'>({ of, icons }: ExplainersProps<Texts>) {
  const { t } = useTranslation();
  const text = (name: string) => t(`${of}.explainer.${name}` as TextKey);
  return (
    <>
      <TkSectionLabel>{text('title')}</TkSectionLabel>
      <TkPanel>
        {Object.entries<IconComponent>(icons).map(([id, Icon]) => (
          <FindingRow key={id} concern="notice" Icon={Icon} title={text(`${id}.title`)} detail={text(`${id}.detail`)} />
        ))}
      </TkPanel>
    </>
  );
}
