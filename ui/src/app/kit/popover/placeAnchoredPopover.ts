const EDGE_MARGIN = 8;
export const GAP = 4;
const MIN_HEIGHT = 60;
const ROOM_BELOW = 160;

/** In pixels, relative to the window. */
export interface PopoverPlacement {
  left: number;
  width: number;
  maxHeight: number;
  top?: number;
  /** The distance from the window's lower edge. */
  bottom?: number;
}

interface PopoverOptions {
  maxHeight?: number;
  /** Default: the width of the anchor. */
  width?: number;
  /** Aligns the popover with the end of the anchor instead of the start. */
  trailing?: boolean;
  rtl?: boolean;
}

type Anchor = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom' | 'width'>;

/** Places a popover below its anchor, or above it if there is more room. It never leaves the window. */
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
