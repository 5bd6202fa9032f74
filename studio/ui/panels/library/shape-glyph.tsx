/*
 * Draws a shape as one styled span, either by size and rounded corners or by a clip path.
 */
import type { CSSProperties } from 'react'
import type { ShapeType } from '@/document/records'

/**
 * The polygons scale with the span, but path() counts in pixels and fits the 36 by 36 box below,
 * so another size would need new paths.
 */
const OUTLINES: Partial<Record<ShapeType, string>> = {
  triangle: 'polygon(50% 4%, 100% 96%, 0 96%)',
  star: 'polygon(50% 0, 62% 35%, 98% 35%, 69% 57%, 79% 91%, 50% 70%, 21% 91%, 31% 57%, 2% 35%, 38% 35%)',
  polygon: 'polygon(25% 6%, 75% 6%, 100% 50%, 75% 94%, 25% 94%, 0 50%)',
  path: "path('M3 27C-1 14 8 2 18 5C26 7 25 14 31 17C38 20 34 33 24 33C17 33 7 37 3 27Z')",
  heart:
    "path('M18 33C7 25 1 19 1 11.5C1 6 5 2.5 9.5 2.5C13 2.5 16.3 4.5 18 8C19.7 4.5 23 2.5 26.5 2.5C31 2.5 35 6 35 11.5C35 19 29 25 18 33Z')",
}

const ROUND_SIZES: Partial<Record<ShapeType, CSSProperties>> = {
  rectangle: { width: 36, height: 28, borderRadius: 3 },
  circle: { width: 32, height: 32, borderRadius: '50%' },
  ellipse: { width: 40, height: 24, borderRadius: '50%' },
}

export function ShapeGlyph({ type }: { type: ShapeType }) {
  // A type in neither table has no clip path and shows as a full square.
  const style = ROUND_SIZES[type] ?? { width: 36, height: 36, clipPath: OUTLINES[type] }
  return <span className="quobrix-shape-glyph" style={style} />
}
