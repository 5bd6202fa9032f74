/*
 * Switches a clip's position between one lane of points and separate lanes for x and y. Separating
 * copies each key into both axis lanes and swaps the lanes within one history command; merging
 * builds a vector lane from the two and hands it to promoteTransformToVector. The button's state
 * and the toggle rest on the same two tests, isPositionSeparated and separableKeys, so what is
 * offered is also what is done.
 */
import { fittedTransform } from '@/animation/values/fitted-transform'
import { mergeSeparatedDimensions } from '@/animation/values/lane-edits'
import { idSeries } from '@/base/ids'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, Keyframe, KeyframeLane, VectorKeyframe } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { promoteTransformToVector } from '@/editing/keys/keyframe-commands'
import { KeyframeEditorStore } from './editor-store'
import { isVectorSeparated } from './key-rows'
import type { KeySheet } from './key-sheet'

/** Whether x and y of the position are keyed each by itself. */
export function isPositionSeparated(keyframes: ItemKeyframes | undefined): boolean {
  return isVectorSeparated(keyframes, 'position')
}

/** None where a curved path or a speed in the plane would be lost. */
function separableKeys({ vectorProperties = [] }: ItemKeyframes): readonly VectorKeyframe[] {
  const keys = vectorProperties.find((lane) => lane.property === 'position')?.keyframes ?? []
  // A single such key rules out the whole lane, as a half-separated position can't be stored.
  return keys.some((key) => key.temporalEase || key.spatial || key.roving) ? [] : keys
}

/**
 * A key at frame 10 with x 100 and y 50 becomes an x key of 100 and a y key of 50, both at frame
 * 10 and with the same easing.
 */
function laneOfEachAxis(keys: readonly VectorKeyframe[]): [x: KeyframeLane, y: KeyframeLane] {
  // One series for both lanes, so that the y keys carry on from the ids of the x keys.
  const nextId = idSeries()
  const laneOf = (axis: 'x' | 'y'): KeyframeLane => ({
    property: axis,
    keyframes: keys.map(
      ({ frame, value, easing, easingConfig, source }): Keyframe => ({
        id: nextId(),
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
  // Merging is open whenever the position is separated; separating needs at least one key.
  return keyframes !== undefined && (isPositionSeparated(keyframes) || separableKeys(keyframes).length > 0)
}

/** From one lane to two or back, in one step. */
export function toggleSeparatePosition({ item, keyframes }: KeySheet): void {
  if (!keyframes) return
  // Separating gives the keys new ids, so a selection kept from before would point at keys that
  // are gone.
  KeyframeEditorStore.getState().selectKeys([])
  if (isPositionSeparated(keyframes)) {
    // The base transform and the frame rate must come from the same canvas.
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
  const keys = separableKeys(keyframes)
  if (keys.length === 0) return
  // The whole record is written back: the new axis lanes take the place of any x and y lanes, the
  // position lane goes, and the separated list gains the position. Other lanes are kept.
  const { properties, vectorProperties = [], separatedVectorProperties = [] } = keyframes
  runHistoryCommand(
    'SEPARATE_DIMENSIONS',
    () =>
      KeyframesStore.getState().setItemKeyframes({
        ...keyframes,
        properties: [
          ...properties.filter(({ property }) => property !== 'x' && property !== 'y'),
          ...laneOfEachAxis(keys),
        ],
        vectorProperties: vectorProperties.filter(({ property }) => property !== 'position'),
        separatedVectorProperties: [...separatedVectorProperties, 'position'],
      }),
    { itemId: item.id },
  )
}
