import type { PointerEvent as ReactPointerEvent } from 'react'
import { propertyLimits } from '@/animation/properties/animatable-properties'
import { firstOf, lookUp } from '@/base/known-entries'
import { startPointerDrag } from '@/base/pointer-drag'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { KeyframeViewStore, xToFrame } from './editor-view'
import { type GraphPoint, snapThresholds, snapToTargets, temporalHandleAt } from './graph-rules'
import { GraphValueStore, yToValue } from './graph-view'
import { choosePressedKeys } from './key-drag'
import { duplicateKeyframes, type KeyPlacement, moveKeyframes, setKeyframeTiming } from './key-edits'
import { planSelectedKeyframeMove } from './key-moves'
import { blockedRangesOf, type KeySheet, refsOf, withPartnerKeys } from './key-sheet'

const DRAG_THRESHOLD_PX = 3

/** The selected keys follow the pointer in time and value; with Alt held they leave a copy. */
export function startGraphKeyDrag(
  press: ReactPointerEvent<HTMLElement>,
  sheet: KeySheet,
  pressedIds: readonly string[],
): void {
  const held = sheet.metaById.get(firstOf(pressedIds))
  if (press.button !== 0 || !held) return
  press.stopPropagation()
  choosePressedKeys(press, pressedIds)
  const { selectedIds, lockedProperties, selectRefs } = KeyframeEditorStore.getState()
  const isLocked = (property: string) => lockedProperties.has(property)
  const movingIds = withPartnerKeys(sheet, selectedIds)
  const chosen = [...selectedIds].flatMap((id) => sheet.metaById.get(id) ?? [])
  const standing = [...sheet.metaById.values()].filter(({ keyframe }) => !movingIds.has(keyframe.id))
  const frameTargets = [
    PlaybackStore.getState().currentFrame - sheet.item.from,
    ...standing.map(({ keyframe }) => keyframe.frame),
  ]
  const valueTargets = standing
    .filter(({ property }) => property === held.property)
    .map(({ keyframe }) => Number(keyframe.value))
  const bounds = { totalFrames: sheet.item.durationInFrames, blockedRanges: blockedRangesOf(sheet.item) }
  const heldValue = Number(held.keyframe.value)
  const placeUnder = placesOf(press)
  const start = placeUnder(press)

  startPointerDrag(press, {
    threshold: DRAG_THRESHOLD_PX,
    move(event) {
      const place = placeUnder(event)
      const { frameThreshold, valueThreshold } = currentThresholds()
      const { snapEnabled } = useTimelineStore.getState()
      const snap = (value: number, targets: readonly number[], threshold: number) =>
        snapEnabled ? snapToTargets(value, targets, threshold).snapped : value
      const frame = snap(held.keyframe.frame + place.frame - start.frame, frameTargets, frameThreshold)
      const value = snap(heldValue + place.value - start.value, valueTargets, valueThreshold)
      const { previewFrames } = planSelectedKeyframeMove({
        ...bounds,
        selectedIds: movingIds,
        deltaFrames: frame - held.keyframe.frame,
        metaById: sheet.metaById,
        isLocked,
        keysByProperty: sheet.keysByProperty,
      })
      const values = new Map<string, number>()
      for (const { property, keyframe } of chosen) {
        if (isLocked(property) || typeof keyframe.value === 'string') continue
        const [low, high] = propertyLimits(sheet.item, property) ?? [
          Number.NEGATIVE_INFINITY,
          Number.POSITIVE_INFINITY,
        ]
        values.set(keyframe.id, Math.min(high, Math.max(low, keyframe.value + value - heldValue)))
      }
      KeyPreviewStore.setState({ frames: previewFrames, values })
    },
    end() {
      const { frames, values } = KeyPreviewStore.getState()
      if (!values) return
      const placements = refsOf(sheet, new Set([...(frames?.keys() ?? []), ...values.keys()])).map(
        (ref): KeyPlacement => ({
          ref,
          frame: frames?.get(ref.keyframeId) ?? lookUp(sheet.metaById, ref.keyframeId).keyframe.frame,
          value: values.get(ref.keyframeId),
        }),
      )
      const commit = press.altKey ? duplicateKeyframes : moveKeyframes
      selectRefs(commit(sheet.item.id, placements))
    },
    leave: () => KeyPreviewStore.setState(NO_PREVIEW),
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
      if (ease) setKeyframeTiming(sheet.item.id, refsOf(sheet, [id]), () => ({ own: { temporalEase: ease } }))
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
