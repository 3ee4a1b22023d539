import { useTranslation } from 'react-i18next';
import type { LinkTrail } from '../../../../../contract/index.ts';
import { ForwardIcon, LinkIcon } from '../../kit/icons.ts';
import { prefersReducedMotion } from '../../kit/media.ts';
import { classNames } from '../../kit/tones.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkPanel, TkSectionLabel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';
import { VERDICT_ICONS } from '../findings/LinkVerdictBanner.tsx';
import { quoted, shortened } from '../findings/quoted.ts';
import type { LinkReport } from './engine/linkReport.ts';
import { LinkFindingRow } from './LinkFindingRow.tsx';
import { LINK_VERDICT_STYLES } from './verdict.ts';

/** The parts of the link, with the owner of the site in bold. */
export function LinkAddress({ report }: { report: LinkReport }) {
  const { t } = useTranslation();
  const { link, host, asciiHost, owner, ownerPrefix, otherLinks } = report;
  return (
    <TkPanel className="links-address">
      <small>{host ? t('links.address.goesTo') : t('links.address.link')}</small>
      {host && (
        <p className="links-address__site">
          <bdi dir="ltr">
            {owner && ownerPrefix}
            <strong>{owner ?? host}</strong>
          </bdi>
        </p>
      )}
      {owner && <small>{t('links.address.ownerHint')}</small>}
      <p className="links-address__link">
        <code dir="ltr">{shortened(link, 2000).replace(/\p{Bidi_Control}/gu, encodeURIComponent)}</code>
      </p>
      {asciiHost && (
        <>
          <small>{t('links.address.realAddress')}</small>
          <p>
            <code dir="ltr">{asciiHost}</code>
          </p>
        </>
      )}
      {otherLinks > 0 && <small>{t('links.address.otherLinks', { count: otherLinks })}</small>}
    </TkPanel>
  );
}

/** Crafted links can contain thousands. */
const MOST_SHOWN = 5;

/** The sites to which the inspected link leads, the worst first. Sign-in pages often name several pages of one site. */
export function LinkOnwardReports({ reports, heading }: { reports: readonly LinkReport[]; heading: string }) {
  const sites = Map.groupBy(reports, ({ owner, host, link }) => owner || host || link);
  return (
    <>
      {sites.size > 0 && <TkSectionLabel>{heading}</TkSectionLabel>}
      {[...sites].slice(0, MOST_SHOWN).map(([site, [worst]]) => worst && <OnwardSite key={site} report={worst} />)}
    </>
  );
}

function OnwardSite({ report }: { report: LinkReport }) {
  const { t } = useTranslation();
  const { tone, key } = LINK_VERDICT_STYLES[report.verdict];
  const name = quoted(report.owner || report.host || report.link);
  return (
    <TkPanel>
      <FindingRow concern={tone} Icon={VERDICT_ICONS[tone]} title={name} detail={t(`links.verdict.${key}.title`)} />
      {report.findings
        .filter(({ concern }) => concern !== 'info')
        .map((finding) => (
          <LinkFindingRow key={finding.id} finding={finding} />
        ))}
    </TkPanel>
  );
}

export function RevealBlock({ isFollowing, onFollow }: { isFollowing: boolean; onFollow: () => void }) {
  const { t } = useTranslation();
  return (
    <div className="links-reveal">
      <TkButton busy={isFollowing} onClick={onFollow}>
        {isFollowing ? t('links.reveal.following') : t('links.reveal.button')}
      </TkButton>
      <small>{t('links.reveal.note')}</small>
    </div>
  );
}

/** The addresses to which a short link redirects. */
export function LinkTrailPanel({ trail: { hops, incomplete } }: { trail: LinkTrail }) {
  const { t } = useTranslation();
  return (
    <>
      <TkSectionLabel>{t('links.trail.title')}</TkSectionLabel>
      <TkPanel>
        <div ref={scrollToTrail} tabIndex={-1} className="links-trail">
          <ol>
            {hops.map((hop, at) => {
              const Icon = at === 0 ? LinkIcon : ForwardIcon;
              const isLast = at === hops.length - 1;
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: a trail can contain an address twice, and never changes
                <li key={at} className={classNames('links-trail__hop', isLast && 'links-trail__hop--last')}>
                  <Icon />
                  <code dir="ltr" title={hop}>
                    {hopHost(hop)}
                  </code>
                </li>
              );
            })}
          </ol>
          {incomplete && <p className="links-trail__warning">{t('links.trail.incomplete')}</p>}
          {!incomplete && hops.length === 1 && <small>{t('links.trail.noRedirect')}</small>}
        </div>
      </TkPanel>
    </>
  );
}

/**
 * The trail replaces the button that the user has pressed. Its result is further down, so it is scrolled to the top.
 */
function scrollToTrail(trail: HTMLElement | null): void {
  trail?.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
  if (document.activeElement === document.body) trail?.focus({ preventScroll: true });
}

const hopHost = (address: string): string => (URL.canParse(address) && new URL(address).host) || address;
