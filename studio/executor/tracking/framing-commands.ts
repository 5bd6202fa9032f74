/*
 * Writes a computed framing into a clip as transform values and keyframes, either to keep a
 * subject in view or to zoom in on clicks. Both commands first clear the lanes that place or size
 * the clip, then write their own, inside one history command. Without the clearing, old keys would
 * go on moving the picture along with the new framing.
 */
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { VectorKeyframe } from '@/document/records'
import type { CursorZoom, PositionKey, ReframedClip } from '../core/ports'

/** Lanes that would move or resize the picture besides the framing. */
const PLACE_LANES = ['x', 'y', 'width', 'height', 'layerScale']
/**
 * Kept apart from the scalar lanes because the store removes vector lanes through a different
 * action.
 */
const PLACE_VECTOR_LANES = ['position', 'scale'] as const

/** The clip covers its canvas and moves to keep its subject in view; an earlier framing goes. */
export function keyReframing(
  clipId: string,
  { box, position }: Pick<ReframedClip, 'box' | 'position'>,
): void {
  // Needs at least one position key; the first also becomes the clip's resting place.
  const { x, y } = firstOf(position)
  // When all keys share one place, as with three keys at 120, 0, the transform alone holds it and
  // no lane is written.
  const isStill = position.every((key) => key.x === x && key.y === y)
  runHistoryCommand(
    'REFRAME_CLIP',
    () => {
      clearPlaceKeys(clipId)
      // The undefined entries reset the anchor and layer scale that an earlier framing may have
      // left.
      const place = { x, y, anchorX: undefined, anchorY: undefined, layerScale: undefined }
      ItemsStore.getState()._updateItemTransform(clipId, { ...box, ...place })
      if (!isStill) keyPosition(clipId, position)
    },
    { clipId },
  )
}

/** The clip comes closer where its recording is clicked. */
export function keyCursorZoom(
  clipId: string,
  { position, scale }: Pick<CursorZoom, 'position' | 'scale'>,
): void {
  runHistoryCommand(
    'ZOOM_ON_CURSOR',
    () => {
      // Clears the old position and scale keys before both new lanes are written; unlike the
      // reframing, the clip's transform stays as it is.
      clearPlaceKeys(clipId)
      keyPosition(clipId, position)
      const keyframes = scale.map((key) => ({ id: newId(), ...key }))
      const lane = { kind: 'scalar', property: 'layerScale', keyframes } as const
      KeyframesStore.getState()._replaceLaneKeyframes(clipId, lane)
    },
    { clipId },
  )
}

/**
 * Replaces the whole position lane, so the keys must be the complete motion. A key without easing
 * moves on in a straight, even line.
 */
function keyPosition(clipId: string, keys: readonly PositionKey[]): void {
  const keyframes = keys.map(
    ({ frame, x, y, easing = 'linear' }): VectorKeyframe => ({ id: newId(), frame, value: { x, y }, easing }),
  )
  KeyframesStore.getState()._replaceLaneKeyframes(clipId, { kind: 'vector', property: 'position', keyframes })
}

function clearPlaceKeys(clipId: string): void {
  const { getKeyframesForItem, _removeKeyframesForProperty, _removeVectorKeyframesForProperty } =
    KeyframesStore.getState()
  // A clip that was never keyed has nothing to clear.
  if (!getKeyframesForItem(clipId)) return
  for (const property of PLACE_VECTOR_LANES) _removeVectorKeyframesForProperty(clipId, property)
  for (const property of PLACE_LANES) _removeKeyframesForProperty(clipId, property)
}
