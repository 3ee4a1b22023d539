import { ToolsIcon } from './icons.ts';
import { UiDisc } from './page/Marks.tsx';
import './notYet.css';

/** Stands where a page or a window has still to be built. */
export const NotYet = ({ name }: { name: string }) => (
  <section className="not-yet" data-window-drag>
    <UiDisc icon={ToolsIcon} tone="muted" size={56} glows={false} />
    <h1 className="not-yet__title">{name}</h1>
    <p className="not-yet__text">This part of Orvex Client isn’t here yet. It comes with a later version.</p>
  </section>
);
export default NotYet;
