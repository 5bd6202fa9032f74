import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import type { Point } from '@/base/geometry'
import { parentOf } from '@/base/known-elements'
import { lookUp } from '@/base/known-entries'
import { startPointerDrag } from '@/base/pointer-drag'
import type { TimelineItem } from '@/document/records'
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
  offset: Point
}

/** Shows the canvas with a box for each clip; a box dragged onto another changes places with it. */
export function ArrangeDialog({ items, onClose }: { items: readonly TimelineItem[]; onClose(): void }) {
  const translate = useTranslate()
  const canvas = openTimelineCanvas()
  const [tiles, setTiles] = useState(() => bentoTiles(inArrangement(items, 'auto')))
  const [preset, setPreset] = useState<Arrangement>('auto')
  const [columns, setColumns] = useState(() => Math.ceil(Math.sqrt(tiles.length)))
  const [drag, setDrag] = useState<Drag | null>(null)
  const options: BentoOptions =
    preset === 'auto'
      ? { preset: 'grid', cols: columns, rows: Math.ceil(tiles.length / columns) }
      : { preset }
  const places = planBentoLayout(tiles, canvas, options)
  const fromBelow = inArrangement(items, 'hero')
  const itemById = new Map(items.map((item) => [item.id, item]))
  const tileOf = new Map(tiles.map(([first], at) => [first, at]))
  const swap = (a: number, b: number) => setTiles((before) => before.with(a, before[b]!).with(b, before[a]!))
  const apply = () => {
    applyBentoLayout(tiles.flat(), canvas.width, canvas.height, options, tiles)
    onClose()
  }

  const press = (event: PointerEvent<HTMLElement>, from: number) => {
    if (event.button !== 0) return
    const { clientX, clientY } = event
    const others = [...parentOf(event.currentTarget).children].filter((box) => box !== event.currentTarget)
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
  }
  const move = (event: KeyboardEvent<HTMLElement>, from: number) => {
    const to = from + (STEPS[event.key] ?? 0)
    if (to === from || !tiles[to]) return
    event.preventDefault()
    swap(from, to)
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
        <div className="quobrix-arrange-canvas" style={{ aspectRatio: `${canvas.width} / ${canvas.height}` }}>
          {fromBelow.flatMap((id) => {
            const place = places.get(id)
            // The others of a row that transitions join show in the same box.
            if (!place) return []
            const { x, y, width, height } = place
            const at = lookUp(tileOf, id)
            const item = itemById.get(id)
            const isDragged = drag?.from === at
            return (
              <button
                key={id}
                type="button"
                className="quobrix-arrange-box"
                data-kind={item?.type}
                data-place={at}
                data-dragged={isDragged || undefined}
                data-target={drag?.to === at || undefined}
                style={{
                  left: `${50 + (100 * (x - width / 2)) / canvas.width}%`,
                  top: `${50 + (100 * (y - height / 2)) / canvas.height}%`,
                  width: `${(100 * width) / canvas.width}%`,
                  height: `${(100 * height) / canvas.height}%`,
                  translate: isDragged ? `${drag.offset.x}px ${drag.offset.y}px` : undefined,
                }}
                onPointerDown={(event) => press(event, at)}
                onKeyDown={(event) => move(event, at)}
              >
                <span>{item?.label}</span>
              </button>
            )
          })}
        </div>
        <DialogFooter>
          <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
          <Button onClick={apply}>{translate('common.apply')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

const STEPS: Record<string, number | undefined> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }
