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
  let hovered: { control: HTMLElement; text: string; isTold: boolean } | null = null;
  const leave = () => {
    if (hovered?.control.getAttribute('title') === '') hovered.control.title = hovered.text;
    if (hovered) hide();
    hovered = null;
  };
  const onPointer = ({ target, movementX, movementY }: PointerEvent) => {
    const control = target instanceof Element ? target.closest<HTMLElement>('[title]') : null;
    if (control !== hovered?.control) leave();
    if (control?.title) {
      hovered = { control, text: control.title, isTold: hovered?.isTold ?? false };
      control.title = '';
    }
    // Without a movement, the control came under a resting pointer, or the window was shown again.
    if (!hovered || hovered.isTold || (movementX === 0 && movementY === 0)) return;
    hovered.isTold = true;
    timer = setTimeout(show, DELAY_MS, hovered.control, hovered.text);
  };
  const onFocus = ({ target }: Event) => {
    if (!(target instanceof HTMLElement) || !target.matches('[title]:focus-visible')) return;
    hide();
    show(target, target.title);
  };

  for (const event of ['pointerover', 'pointermove'] as const) document.addEventListener(event, onPointer);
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
