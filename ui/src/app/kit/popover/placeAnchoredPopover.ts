const EDGE_MARGIN = 8;
const GAP = 4;
const MIN_HEIGHT = 60;
const ROOM_BELOW = 160;

/** Pixels in the window. */
export interface PopoverPlacement {
  left: number;
  width: number;
  maxHeight: number;
  top?: number;
  /** From the window's lower edge. */
  bottom?: number;
}

interface PopoverOptions {
  maxHeight?: number;
  /** The anchor's, when it is not given. */
  width?: number;
  /** Lines up with the anchor's end instead of its start. */
  trailing?: boolean;
  rtl?: boolean;
}

type Anchor = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom' | 'width'>;

/** Beside its anchor, below it where there is room, and always inside the window. */
export function placeAnchoredPopover(
  anchor: Anchor,
  viewport: { width: number; height: number },
  { maxHeight = 260, width = anchor.width, trailing = false, rtl = false }: PopoverOptions = {},
): PopoverPlacement {
  const start = trailing === rtl ? anchor.left : anchor.right - width;
  const left = Math.min(Math.max(EDGE_MARGIN, start), Math.max(EDGE_MARGIN, viewport.width - width - EDGE_MARGIN));
  const below = viewport.height - anchor.bottom - EDGE_MARGIN;
  const above = anchor.top - EDGE_MARGIN;
  const opensBelow = below >= Math.min(maxHeight, ROOM_BELOW) || below >= above;
  const room = (opensBelow ? below : above) - GAP;
  return {
    left,
    width,
    maxHeight: Math.max(MIN_HEIGHT, Math.min(maxHeight, room)),
    ...(opensBelow ? { top: anchor.bottom + GAP } : { bottom: viewport.height - anchor.top + GAP }),
  };
}
