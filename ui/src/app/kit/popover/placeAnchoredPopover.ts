const POPOVER_EDGE_MARGIN = 8;
export const POPOVER_GAP = 4;
const POPOVER_MIN_HEIGHT = 60;
const POPOVER_ROOM_BELOW = 160;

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
  const left = Math.min(
    Math.max(POPOVER_EDGE_MARGIN, start),
    Math.max(POPOVER_EDGE_MARGIN, viewport.width - width - POPOVER_EDGE_MARGIN),
  );
  const below = viewport.height - anchor.bottom - POPOVER_EDGE_MARGIN;
  const above = anchor.top - POPOVER_EDGE_MARGIN;
  const opensBelow = below >= Math.min(maxHeight, POPOVER_ROOM_BELOW) || below >= above;
  const room = (opensBelow ? below : above) - POPOVER_GAP;
  return {
    left,
    width,
    maxHeight: Math.max(POPOVER_MIN_HEIGHT, Math.min(maxHeight, room)),
    ...(opensBelow ? { top: anchor.bottom + POPOVER_GAP } : { bottom: viewport.height - anchor.top + POPOVER_GAP }),
  };
}
