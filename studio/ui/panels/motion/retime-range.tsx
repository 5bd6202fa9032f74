/*
 * Draws a strip across the span of the selected motion keys, with a slider button at each end that
 * retimes them by drag or arrow key. The selection, the keyframes and the items decide when the
 * bounds are computed again; the bounds become a range of frames, which the strip, its label and
 * its sliders read. The markup sets no position: it carries the frames as data attributes, and two
 * layout effects hand the lane element to the motion scale.
 */
import { type KeyboardEvent, useDeferredValue, useLayoutEffect, useMemo } from 'react'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  type RetimeEdge,
  rangeOf,
  rangeText,
  selectedKeyBounds,
  startRetimeDrag,
  stepRetime,
} from './key-drag'
import { MotionKeysStore } from './motion-keys'
import { followMotionScale, layoutLanes } from './motion-scale'

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }
const WIDE_STEP = 10
/** Around more it comes a moment later. */
const MANY_KEYS = 2000

/** From the first to the last selected key of all layers; its ends make them quicker or slower. */
export function RetimeRange() {
  const translate = useTranslate()
  const lane = useElement<HTMLDivElement>()
  const selected = useStore(MotionKeysStore, (state) => state.selected)
  const keyframes = useStore(KeyframesStore, (state) => state.keyframes)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  // selectedKeyBounds takes no arguments, so the identity of this object is what makes the memo
  // below call it again. Bundling the three values also defers them as one.
  const inputs = useMemo(() => ({ selected, keyframes, itemById }), [selected, keyframes, itemById])
  const laterInputs = useDeferredValue(inputs)
  // The live selection decides: 2000 keys still use the current inputs, 2001 the deferred ones.
  const shownInputs = selected.size > MANY_KEYS ? laterInputs : inputs
  // A single key has no span to stretch, so two are the least.
  const bounds = useMemo(() => (shownInputs.selected.size > 1 ? selectedKeyBounds() : null), [shownInputs])
  const range = useMemo(() => bounds && rangeOf(bounds), [bounds])
  // Without a dependency list this runs after every render and before paint, so a strip that has
  // just appeared or moved is laid out at once.
  useLayoutEffect(() => layoutLanes(lane.current))
  useLayoutEffect(() => followMotionScale(lane.current), [])

  const step = (event: KeyboardEvent, edge: RetimeEdge) => {
    const frames = STEPS[event.key]
    if (!frames) return
    event.preventDefault()
    event.stopPropagation()
    // Shift with ArrowLeft gives 10 * -1, so -10 frames.
    stepRetime(edge, event.shiftKey ? WIDE_STEP * frames : frames)
  }
  return (
    <div className="quobrix-timing-lane" ref={lane}>
      {bounds && range && range.endFrame > range.startFrame && (
        <div
          className="quobrix-timing-strip"
          data-motion-selection-range=""
          data-tooltip={[
            translate('editor.compose.rangeKeys', { count: range.keyframeCount }),
            bounds.spansMultipleItems && translate('editor.compose.rangeLayers', { count: range.itemCount }),
          ]
            .filter(Boolean)
            .join(' ')}
          data-dopesheet-from-frame={range.startFrame}
          data-dopesheet-to-frame={range.endFrame}
        >
          <span data-motion-selection-retime-label="">{rangeText(range)}</span>
          {(['start', 'end'] as const).map((edge) => {
            // For a range from 12 to 40 the start slider reports 12 within 0 to 40. The end slider
            // reports 40 with 12 as its minimum and no maximum.
            const label = translate(`editor.compose.retime${edge === 'start' ? 'Start' : 'End'}`)
            return (
              <button
                key={edge}
                type="button"
                role="slider"
                data-side={edge === 'start' ? 'in' : 'out'}
                data-motion-selection-retime-edge={edge}
                aria-label={label}
                aria-valuemin={edge === 'start' ? 0 : range.startFrame}
                aria-valuemax={edge === 'start' ? range.endFrame : undefined}
                aria-valuenow={edge === 'start' ? range.startFrame : range.endFrame}
                data-tooltip={label}
                onPointerDown={(event) => startRetimeDrag(event, edge)}
                onKeyDown={(event) => step(event, edge)}
              />
            )
          })}
        </div>
      )}
    </div>
  )
}
