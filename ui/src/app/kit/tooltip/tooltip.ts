/**
 * Shows every `title` of the page in the client's own look, above its control. The browser would show it in a black
 * box over whatever comes below, and never to those who use the keyboard.
 */
const DELAY_MS = 500;

export function installTooltips(): void {
  const tip = document.createElement('div');
  tip.className = 'tooltip';
  tip.popover = 'hint';
  // Assistive technology reads the title itself.
  tip.ariaHidden = 'true';
  document.body.append(tip);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const hide = () => {
    clearTimeout(timer);
    tip.hidePopover();
  };
  const show = (control: HTMLElement, text: string) => {
    if (!control.isConnected || saysItAlready(control, text)) return;
    tip.textContent = text;
    tip.showPopover({ source: control });
  };

  // Under the pointer a title stands empty, which keeps the browser's own tooltip away.
  let hovered: { control: HTMLElement; text: string } | null = null;
  const leave = () => {
    if (hovered?.control.getAttribute('title') === '') hovered.control.title = hovered.text;
    if (hovered) hide();
    hovered = null;
  };
  const onMove = ({ target, movementX, movementY }: PointerEvent) => {
    // A window that comes back believes the pointer where it was when it went.
    if (movementX === 0 && movementY === 0) return;
    const control = target instanceof Element ? target.closest<HTMLElement>('[title]') : null;
    const isNew = control !== hovered?.control;
    if (isNew) leave();
    if (!control?.title) return;
    const text = control.title;
    hovered = { control, text };
    control.title = '';
    if (isNew) timer = setTimeout(show, DELAY_MS, control, text);
  };
  const onFocus = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || !target.matches('[title]:focus-visible')) return;
    hide();
    show(target, target.title);
  };

  document.addEventListener('pointermove', onMove);
  document.documentElement.addEventListener('pointerleave', leave);
  document.addEventListener('focusin', onFocus);
  for (const end of ['focusout', 'pointerdown', 'keydown', 'scroll']) document.addEventListener(end, hide, true);
}

/** Whether the control's own words say the same, and none of them is cut off. */
function saysItAlready(control: HTMLElement, text: string): boolean {
  const isCut = (part: Element) =>
    getComputedStyle(part).overflow !== 'visible' &&
    (part.scrollWidth > part.clientWidth || part.scrollHeight > part.clientHeight + 1);
  return control.textContent.includes(text) && ![control, ...control.querySelectorAll('*')].some(isCut);
}
