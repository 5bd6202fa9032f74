/*
 * Turns a set of clips into tiles, lets them change places by dragging or with the arrow keys, and
 * applies the chosen arrangement to the timeline. The tiles, an ordered list of id groups, lead
 * everything else: with the options they give a plan, the plan gives boxes in percent of a small
 * canvas, and the boxes reach the screen in batches. Pointer and key handlers change only the tile
 * order and the drag state, so the clips themselves stay as they are until Apply.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import {
  type CSSProperties,
  type KeyboardEvent,
  memo,
  type PointerEvent,
  startTransition,
  useEffect,
  useMemo,
  useState,
} from 'react'
import type { Point, Size } from '@/base/geometry'
import { parentOf } from '@/base/known-elements'
import { lookUp } from '@/base/known-entries'
import { runAfterClosing } from '@/base/late-views'
import { startPointerDrag } from '@/base/pointer-drag'
import type { ItemType, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { BentoOptions } from '@/editing/structure/bento'
import { applyBentoLayout, bentoTiles, planBentoLayout } from '@/editing/structure/layouts'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import './arrange-dialog.css'
import { ARRANGEMENTS, type Arrangement, inArrangement } from './arrangements'
import { NumberFieldRow } from './property-rows'

/** A box over another: it would take that one's place. */
interface Drag {
  from: number
  to: number | null
  /**
   * Pixels from the press to the pointer, laid as a CSS translate over the box's planned place.
   */
  offset: Point
}

/** Shows the canvas with a box for each clip; a box dragged onto another changes places with it. */
export function ArrangeDialog({ items, onClose }: { items: readonly TimelineItem[]; onClose(): void }) {
  const translate = useTranslate()
  // Read once at opening, so the preview and the applied layout use the same canvas size.
  const [canvas] = useState(openTimelineCanvas)
  const [tiles, setTiles] = useState(() => bentoTiles(inArrangement(items, 'auto')))
  const [preset, setPreset] = useState<Arrangement>('auto')
  // Starts near a square: 5 tiles give ceil(2.24) = 3 columns, from which the options derive 2
  // rows.
  const [columns, setColumns] = useState(() => Math.ceil(Math.sqrt(tiles.length)))
  const [drag, setDrag] = useState<Drag | null>(null)
  const options = useMemo(
    (): BentoOptions =>
      preset === 'auto'
        ? { preset: 'grid', cols: columns, rows: Math.ceil(tiles.length / columns) }
        : { preset },
    [preset, columns, tiles.length],
  )
  const places = useMemo(() => placeBoxes(items, tiles, canvas, options), [items, tiles, canvas, options])
  const boxes = useBoxesInSteps(places)
  const actions = useMemo(() => boxActions(setTiles, setDrag), [])
  const apply = () => {
    // Closing comes first and the layout is left to runAfterClosing; the closure still holds the
    // tiles and options last shown.
    onClose()
    runAfterClosing(() => applyBentoLayout(tiles.flat(), canvas.width, canvas.height, options, tiles))
  }

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="quobrix-arrange">
        <DialogHeading
          title={translate('editor.inspector.arrange.label')}
          description={translate('editor.inspector.arrange.hint')}
        />
        <Segmented<Arrangement>
          label={translate('editor.inspector.arrange.label')}
          value={preset}
          options={ARRANGEMENTS.map(({ preset: value, icon }) => [
            value,
            icon,
            translate(`editor.inspector.arrange.${value}`),
          ])}
          iconSize={16}
          onChange={(next) => {
            setPreset(next)
            // Hero orders from the lowest track, so its tiles are built afresh and earlier swaps
            // are dropped. The other presets keep the current tiles, and with them the order made
            // by hand.
            if (next === 'hero') setTiles(bentoTiles(inArrangement(items, next)))
          }}
        />
        {preset === 'auto' && (
          <NumberFieldRow
            label={translate('editor.inspector.arrange.columns')}
            value={columns}
            min={1}
            max={tiles.length}
            onCommit={(next) => setColumns(Math.round(next))}
          />
        )}
        <div
          className="quobrix-arrange-canvas"
          data-crowded={places.length > BOXES_AT_ONCE || undefined}
          style={{ aspectRatio: `${canvas.width} / ${canvas.height}` }}
        >
          {boxes.map(({ id, at, ...box }) => (
            <ArrangeBox
              key={id}
              {...box}
              at={at}
              offset={drag?.from === at ? drag.offset : undefined}
              isTarget={drag?.to === at}
              actions={actions}
            />
          ))}
        </div>
        <DialogFooter>
          <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
          <Button onClick={apply}>{translate('common.apply')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface PlacedBox {
  /**
   * Also the React key, so a box that changes places keeps its element and its focus while its
   * index changes.
   */
  id: string
  /** Among the tiles. */
  at: number
  kind: ItemType | undefined
  label: string | undefined
  style: CSSProperties
}

/** From below. The others of a row that transitions join show in the same box. */
function placeBoxes(
  items: readonly TimelineItem[],
  tiles: readonly (readonly string[])[],
  canvas: Size,
  options: BentoOptions,
): PlacedBox[] {
  const places = planBentoLayout(tiles, canvas, options)
  const itemById = new Map(items.map((item) => [item.id, item]))
  const tileOf = new Map(tiles.map(([first], at) => [first, at]))
  // Lowest track first, whatever the preset: later siblings paint over earlier ones where boxes
  // overlap. Swapping tiles doesn't alter this order, so useBoxesInSteps can compare old and new
  // boxes by position.
  return inArrangement(items, 'hero').flatMap((id) => {
    const place = places.get(id)
    if (!place) return []
    const { x, y, width, height } = place
    const item = itemById.get(id)
    // The plan measures from the canvas centre to the box's centre, while CSS needs the top left
    // corner. On a canvas 1920 wide, a box 960 wide at x = -480 gets left = 50 + 100 * (-480 -
    // 480) / 1920 = 0%.
    const style = {
      left: `${50 + (100 * (x - width / 2)) / canvas.width}%`,
      top: `${50 + (100 * (y - height / 2)) / canvas.height}%`,
      width: `${(100 * width) / canvas.width}%`,
      height: `${(100 * height) / canvas.height}%`,
    }
    return { id, at: lookUp(tileOf, id), kind: item?.type, label: item?.label, style }
  })
}

/** More that come or move at once would hold the page. */
const BOXES_AT_ONCE = 100

/**
 * Lets at most BOXES_AT_ONCE new or changed boxes through in a pass; the effect stores the result,
 * which starts the next pass. With 250 boxes at opening, the passes show 100, 200 and then 250.
 */
function useBoxesInSteps(places: readonly PlacedBox[]): readonly PlacedBox[] {
  const [placed, setPlaced] = useState<readonly PlacedBox[]>([])
  const boxes = useMemo(() => {
    let count = 0
    const next = places.flatMap((place, at) => {
      const known = placed[at]
      // An equal box keeps its old object and so its old style object, without which the memo of
      // ArrangeBox would never hold.
      if (known && isSameData(known, place)) return known
      // Past the limit a box stays at its old place, or is left out if it has none yet. Those left
      // out are at the tail, so the other indexes still match.
      return count++ < BOXES_AT_ONCE ? place : (known ?? [])
    })
    // Handing back the same array when nothing differs is what ends the passes.
    return count > 0 ? next : placed
  }, [places, placed])
  useEffect(() => startTransition(() => setPlaced(boxes)), [boxes])
  return boxes
}

interface ArrangeBoxProps extends Omit<PlacedBox, 'id'> {
  offset: Point | undefined
  isTarget: boolean
  actions: ReturnType<typeof boxActions>
}

/** Thousands may lie there: only those that a drag concerns are drawn anew. */
const ArrangeBox = memo(function ArrangeBox(props: ArrangeBoxProps) {
  const { at, kind, label, style, offset, isTarget, actions } = props
  return (
    <button
      type="button"
      className="quobrix-arrange-box"
      data-kind={kind}
      data-place={at}
      data-dragged={offset !== undefined || undefined}
      data-target={isTarget || undefined}
      style={{ ...style, translate: offset && `${offset.x}px ${offset.y}px` }}
      onPointerDown={(event) => actions.press(event, at)}
      onKeyDown={(event) => actions.move(event, at)}
    >
      <span>{label}</span>
    </button>
  )
})

/**
 * Made once per dialog, so nothing here may rely on the tiles of a render: swap works on the value
 * that the setter passes in.
 */
function boxActions(
  setTiles: (change: (tiles: string[][]) => string[][]) => void,
  setDrag: (drag: Drag | null) => void,
) {
  const swap = (a: number, b: number) =>
    setTiles((before) => {
      const [one, other] = [before[a], before[b]]
      // An index outside the list finds no tile and leaves the array as it is, so an arrow key at
      // either end does nothing. Unchecked, with(-1) would replace the last tile.
      return one && other ? before.with(a, other).with(b, one) : before
    })
  return {
    press(event: PointerEvent<HTMLElement>, from: number) {
      if (event.button !== 0) return
      const { clientX, clientY } = event
      const others = [...parentOf(event.currentTarget).children].filter((box) => box !== event.currentTarget)
      // Kept in the closure beside the drag state, because end needs the last target and can't
      // read React state.
      let to: number | null = null
      startPointerDrag(event, {
        threshold: 3,
        holder: event.currentTarget,
        move({ clientX: x, clientY: y }) {
          // The last one lies on top. They may still be on their way to the places of a new arrangement.
          const over = others.findLast((box) => {
            const { left, right, top, bottom } = box.getBoundingClientRect()
            return x >= left && x <= right && y >= top && y <= bottom
          })
          to = over ? Number((over as HTMLElement).dataset.place) : null
          setDrag({ from, to, offset: { x: x - clientX, y: y - clientY } })
        },
        end() {
          setDrag(null)
          if (to !== null) swap(from, to)
        },
        cancel: () => setDrag(null),
      })
    },
    move(event: KeyboardEvent<HTMLElement>, from: number) {
      const step = STEPS[event.key]
      if (!step) return
      event.preventDefault()
      // Up and down also step by one in tile order, not by a row of the grid.
      swap(from, from + step)
    },
  }
}

const STEPS: Record<string, number | undefined> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }
