import { fittedTransform } from '@/animation/values/fitted-transform'
import { mergeSeparatedDimensions } from '@/animation/values/lane-edits'
import { newId } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, Keyframe, KeyframeLane } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { promoteTransformToVector } from '@/editing/keys/keyframe-commands'
import { KeyframeEditorStore } from './editor-store'
import { isVectorSeparated } from './key-rows'
import type { KeySheet } from './key-sheet'

/** Whether x and y of the position are keyed each by itself. */
export function isPositionSeparated(keyframes: ItemKeyframes | undefined): boolean {
  return isVectorSeparated(keyframes, 'position')
}

/** A lane for each axis; null where a curved path or a speed in the plane would be lost. */
function splitPositionLanes(keyframes: ItemKeyframes): [x: KeyframeLane, y: KeyframeLane] | null {
  const keys = keyframes.vectorProperties?.find((lane) => lane.property === 'position')?.keyframes ?? []
  if (keys.length === 0 || keys.some((key) => key.temporalEase || key.spatial || key.roving)) return null
  const laneOf = (axis: 'x' | 'y'): KeyframeLane => ({
    property: axis,
    keyframes: keys.map(
      ({ frame, value, easing, easingConfig, source }): Keyframe => ({
        id: newId(),
        frame,
        value: value[axis],
        easing,
        ...(easingConfig && { easingConfig }),
        ...(source && { source }),
      }),
    ),
  })
  return [laneOf('x'), laneOf('y')]
}

export function canSeparatePosition({ keyframes }: KeySheet): boolean {
  return keyframes !== undefined && (isPositionSeparated(keyframes) || splitPositionLanes(keyframes) !== null)
}

/** From one lane to two or back, in one step. */
export function toggleSeparatePosition({ item, keyframes }: KeySheet): void {
  if (!keyframes) return
  KeyframeEditorStore.getState().selectKeys([])
  if (isPositionSeparated(keyframes)) {
    const canvas = openTimelineCanvas()
    const { vectorProperty } = mergeSeparatedDimensions({
      property: 'position',
      itemKeyframes: keyframes,
      baseTransform: fittedTransform(item, canvas),
      fps: canvas.fps,
    })
    promoteTransformToVector(item.id, vectorProperty)
    return
  }
  const lanes = splitPositionLanes(keyframes)
  if (!lanes) return
  const { properties, vectorProperties = [], separatedVectorProperties = [] } = keyframes
  runHistoryCommand(
    'SEPARATE_DIMENSIONS',
    () =>
      KeyframesStore.getState().setItemKeyframes({
        ...keyframes,
        properties: [...properties.filter(({ property }) => property !== 'x' && property !== 'y'), ...lanes],
        vectorProperties: vectorProperties.filter(({ property }) => property !== 'position'),
        separatedVectorProperties: [...separatedVectorProperties, 'position'],
      }),
    { itemId: item.id },
  )
}
