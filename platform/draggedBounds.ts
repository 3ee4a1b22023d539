import type { Point, Rect, Size } from './types.ts';

/** The bounds of a window while it is being dragged. Without an edge, the whole window moves. */
export function draggedBounds(start: Rect, edge: string, way: Point, minSize: Size): Rect {
  if (!edge) return { ...start, x: start.x + way.x, y: start.y + way.y };
  const grown = (size: number, step: number, towards: boolean, away: boolean, least: number) =>
    Math.max(least, size + (towards ? -step : away ? step : 0));
  const width = grown(start.width, way.x, edge.includes('w'), edge.includes('e'), minSize.width);
  const height = grown(start.height, way.y, edge.includes('n'), edge.includes('s'), minSize.height);
  return {
    // The opposite edge does not move.
    x: edge.includes('w') ? start.x + start.width - width : start.x,
    y: edge.includes('n') ? start.y + start.height - height : start.y,
    width,
    height,
  };
}
