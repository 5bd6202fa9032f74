import type { PointerEvent as ReactPointerEvent } from 'react'
import { propertyLimits } from '@/animation/properties/animatable-properties'
import { builtFrom } from '@/base/built-from'
import { clamp } from '@/base/clamp'
import { firstOf, lookUp } from '@/base/known-entries'
import { startPointerDrag } from '@/base/pointer-drag'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { KeyframeViewStore, xToFrame } from './editor-view'
import { type GraphPoint, snapThresholds, snapToTargets, temporalHandleAt } from './graph-rules'
import { GraphValueStore, yToValue } from './graph-view'
import { choosePressedKeys, commitPlacements } from './key-drag'
import { editKeys, type KeyPlacement, setKeyframeTiming } from './key-edits'
import { findKeyMeta, type KeySheet, planSheetMove, refsOf, withPartnerKeys } from './key-sheet'

const DRAG_THRESHOLD_PX = 3
const NO_LIMITS: readonly [low: number, high: number] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]

/** The selected keys follow the pointer in time and value; with Alt held they leave a copy. */
export function startGraphKeyDrag(
  press: ReactPointerEvent<HTMLElement>,
  sheet: KeySheet,
  pressedIds: readonly string[],
): void {
  const held = findKeyMeta(sheet, firstOf(pressedIds))
  if (press.button !== 0 || !held) return
  press.stopPropagation()
  choosePressedKeys(press, pressedIds)
  const { selectedIds, lockedProperties } = KeyframeEditorStore.getState()
  // For very many keys it takes a while: neither the press waits for it, nor the first step of the drag.
  const readPlan = builtFrom(
    () => [],
    () => {
      const plan = planSheetMove(sheet, withPartnerKeys(sheet, selectedIds), lockedProperties)
      const { standing } = plan
      return {
        ...plan,
        limitsOf: new Map(
          sheet.rows.map(({ property }) => [property, propertyLimits(sheet.item, property) ?? NO_LIMITS]),
        ),
        frameTargets: [
          PlaybackStore.getState().currentFrame - sheet.item.from,
          ...standing.flatMap(({ keys }) => keys.map(({ frame }) => frame)),
        ],
        valueTargets: standing
          .filter(({ property }) => property === held.property)
          .flatMap(({ keys }) => keys.map((key) => Number(key.value))),
      }
    },
  )
  setTimeout(readPlan)
  const heldValue = Number(held.keyframe.value)
  const placeUnder = placesOf(press)
  const start = placeUnder(press)

  startPointerDrag(press, {
    threshold: DRAG_THRESHOLD_PX,
    move(event) {
      const place = placeUnder(event)
      const { frameThreshold, valueThreshold } = currentThresholds()
      const { snapEnabled } = useTimelineStore.getState()
      const { limitsOf, frameTargets, valueTargets, planMove } = readPlan()
      const snap = (value: number, targets: readonly number[], threshold: number) =>
        snapEnabled ? snapToTargets(value, targets, threshold).snapped : value
      const frame = snap(held.keyframe.frame + place.frame - start.frame, frameTargets, frameThreshold)
      const value = snap(heldValue + place.value - start.value, valueTargets, valueThreshold)
      const { previewFrames } = planMove(frame - held.keyframe.frame)
      const get = (id: string) => {
        const meta = selectedIds.has(id) ? sheet.metaById.get(id) : undefined
        if (!meta || lockedProperties.has(meta.property) || typeof meta.keyframe.value === 'string') return
        return clamp(meta.keyframe.value + value - heldValue, ...lookUp(limitsOf, meta.property))
      }
      const values = { get, keys: () => [...selectedIds].filter((id) => get(id) !== undefined) }
      KeyPreviewStore.setState({ frames: previewFrames, values })
    },
    end() {
      const { frames, values } = KeyPreviewStore.getState()
      if (!values) return
      const readPlacements = () =>
        refsOf(sheet, new Set([...(frames?.keys() ?? []), ...values.keys()])).map(
          (ref): KeyPlacement => ({
            ref,
            frame: frames?.get(ref.keyframeId) ?? lookUp(sheet.metaById, ref.keyframeId).keyframe.frame,
            value: values.get(ref.keyframeId),
          }),
        )
      commitPlacements(sheet.item.id, readPlacements, press.altKey)
    },
    cancel: () => KeyPreviewStore.setState(NO_PREVIEW),
  })
}

/** Further out the speed holds longer, steeper it is higher. */
export function startEaseHandleDrag(
  press: ReactPointerEvent<HTMLElement>,
  sheet: KeySheet,
  side: 'in' | 'out',
  point: GraphPoint,
  other: GraphPoint,
): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { id, temporalEase } = point.keyframe
  const { fps } = useTimelineStore.getState()
  const placeUnder = placesOf(press)
  startPointerDrag(press, {
    move(event) {
      const { x, y } = placeUnder(event)
      const direction = side === 'out' ? 1 : -1
      const reach = Math.max(0, direction * (x - point.x))
      const handle = temporalHandleAt({ x: point.x + direction * reach, y }, point, other, fps)
      KeyPreviewStore.setState({ eases: new Map([[id, { ...temporalEase, [side]: handle }]]) })
    },
    end() {
      const ease = KeyPreviewStore.getState().eases?.get(id)
      const itemId = sheet.item.id
      if (!ease) return
      editKeys('UPDATE_KEYFRAMES', { itemId, count: 1 }, () =>
        setKeyframeTiming(itemId, refsOf(sheet, [id]), () => ({ own: { temporalEase: ease } })),
      )
    },
    leave: () => KeyPreviewStore.setState(NO_PREVIEW),
  })
}

/** Frame and value under the pointer; measured at the press. */
function placesOf(press: ReactPointerEvent<HTMLElement>) {
  const { left, top } = press.currentTarget.closest('[data-keyframe-lanes]')!.getBoundingClientRect()
  return ({ clientX, clientY }: { clientX: number; clientY: number }) => ({
    x: clientX - left,
    y: clientY - top,
    frame: xToFrame(clientX - left),
    value: yToValue(clientY - top),
  })
}

function currentThresholds() {
  const { startFrame, endFrame, width: graphWidth } = KeyframeViewStore.getState()
  const { min, max, height: graphHeight } = GraphValueStore.getState()
  return snapThresholds({ graphWidth, graphHeight, frameRange: endFrame - startFrame, valueRange: max - min })
}
