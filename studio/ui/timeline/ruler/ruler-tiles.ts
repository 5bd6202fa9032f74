/*
 * Covers the visible part of the ruler with canvas tiles and has the labels placed over the same
 * stretch. Each change of the view runs paint, which drops tiles out of range, adds new ones and
 * repaints the kept ones only after a change of scale. Tiles and labels live in the closure until
 * the returned function removes them.
 */
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { rulerTickInterval } from '@/editing/interaction/ruler-intervals'
import { onTimelineView, timelineView, timelineWidth } from '../viewport/timeline-view'
import { paintRulerTile, placeRulerLabels, type RulerLabels } from './ruler-painting'

const TILE_PX = 1024

/** Keeps ticks and labels in step with the view: only what comes into view is painted. The answer ends it. */
export function attachRuler(ruler: HTMLElement): () => void {
  const labels: RulerLabels = { byIndex: new Map() }
  const tiles = new Map<number, HTMLCanvasElement>()
  const height = ruler.clientHeight
  let paintedScale = ''

  const paint = () => {
    const { scrollLeft, viewportWidth } = timelineView()
    const { pixelsPerSecond } = TimelineZoomStore.getState()
    const { fps } = useTimelineStore.getState()
    const width = timelineWidth()
    // The width belongs to the scale because the last tile is cut to it: a longer timeline needs
    // that tile painted again even at the same zoom.
    const scale = `${pixelsPerSecond} ${width}`
    const isRescaled = scale !== paintedScale
    paintedScale = scale

    const first = Math.floor(scrollLeft / TILE_PX)
    // Less one pixel, so that a width of exactly 2048 ends with tile 1 and no empty tile 2 is
    // made.
    const last = Math.floor(Math.min(width - 1, scrollLeft + viewportWidth) / TILE_PX)
    for (const [index, tile] of tiles) {
      if (index >= first && index <= last) continue
      tile.remove()
      tiles.delete(index)
    }
    const interval = rulerTickInterval(pixelsPerSecond)
    for (let index = first; index <= last; index++) {
      const known = tiles.get(index)
      if (known && !isRescaled) continue
      const tile = known ?? document.createElement('canvas')
      // A known tile is repainted in its own canvas and keeps its place, which depends on the
      // index alone.
      paintRulerTile(tile, index, TILE_PX, height, interval, (seconds) => seconds * pixelsPerSecond, width)
      if (known) continue
      tile.className = 'quobrix-ruler-tile'
      tile.style.left = `${index * TILE_PX}px`
      tiles.set(index, tile)
      // Tiles go before the other children and labels are appended, so labels come later in the
      // document.
      ruler.prepend(tile)
    }
    // The frame rate is the scale key, as labels with frames read differently at another rate.
    placeRulerLabels(ruler, labels, scrollLeft, viewportWidth, pixelsPerSecond, String(fps))
  }

  paint()
  const release = onTimelineView(paint)
  return () => {
    release()
    for (const drawn of [...tiles.values(), ...labels.byIndex.values()]) drawn.remove()
  }
}
