import type { PlacedCluster, TextLine, TextMeasurer } from '../records'
import { lineClusters } from './clusters'

/** Where a letter of a column is drawn; motion turns it about its pivot. */
export interface ColumnGlyph {
  cluster: PlacedCluster
  upright: boolean
  x: number
  y: number
  pivotX: number
  pivotY: number
  /** Narrows several digits that share a cell. */
  scaleX?: number
}

/** Where the letters of a laid-out column are drawn. */
export function placeColumnGlyphs(line: TextLine, measurer: TextMeasurer): ColumnGlyph[] {
  const columnX = line.columnX ?? 0
  return lineClusters(line, measurer).map((cluster): ColumnGlyph => {
    const { run, width } = cluster
    const { upright = false, baselineX = 0, cellBaseline = 0 } = run.vertical ?? {}
    const position = line.startX + cluster.x
    const pivot = { pivotX: columnX, pivotY: position + width / 2 }
    if (!upright) return { cluster, upright, x: columnX + baselineX, y: position, ...pivot }
    const advance = measurer.measure(cluster.text, run.cssFont, 0)
    const squeeze = cluster.combined ? Math.min(1, run.fontSize / Math.max(1, advance)) : 1
    return {
      cluster,
      upright,
      x: columnX - (advance * squeeze) / 2,
      y: position + (cluster.cellBaseline ?? cellBaseline),
      ...pivot,
      ...(squeeze < 1 && { scaleX: squeeze }),
    }
  })
}
