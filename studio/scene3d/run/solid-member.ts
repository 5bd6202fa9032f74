/*
 * Makes the scene member of an extruded text or shape. The layer is resolved for its moment and
 * placed, then its outlines become parts in an unscaled logical box, and their matrices are scaled
 * to render pixels at the end. A layer that isn't extruded, has no placement or yields no parts
 * gives null.
 */
import { multiply4 } from '@/base/matrix4'
import { layerAge } from '@/document/core/later-starts'
import { outputScale } from '@/document/values/output-scale'
import { isExtrudedSolid, recordSolidNotices } from '../extrusion/solid-notices'
import { type OutlineText, shapeSolidParts, textSolidParts } from '../extrusion/solid-parts'
import type { SolidMember } from '../pass/records'
import { itemAt, type MemberRequest, placeMember } from './model-member'

/** A picture that will be drawn again shows the flat layer when its solid takes longer. */
const SOLID_WAIT_MS = 300

/** Null for a layer that stays flat; why, its notices tell. */
export async function buildSolidSceneMember(
  request: MemberRequest,
  { outlineText }: { outlineText: OutlineText },
): Promise<SolidMember | null> {
  const { transform, frame, rctx } = request
  const item = itemAt(request)
  const { extrusion } = item
  if (!isExtrudedSolid(item) || !extrusion) return null
  const placed = placeMember(request)
  if (!placed) return null
  const { x, y, uniform } = outputScale(rctx.canvasSettings)
  // A text is laid out in the unscaled box.
  const { contentScaleX = 1, contentScaleY = 1 } = transform
  const [scaleX, scaleY] = [x * contentScaleX, y * contentScaleY]
  // An output scale of 0.5 and a content scale of 3 make 1.5, so a transform 150 wide is laid out
  // in 100.
  const size = { width: transform.width / scaleX, height: transform.height / scaleY }
  const patienceMs = rctx.markActivePreviewFallbackUsed ? SOLID_WAIT_MS : Number.POSITIVE_INFINITY
  const moment = {
    relativeFrame: frame - item.from,
    fps: rctx.fps,
    durationInFrames: item.durationInFrames,
  }
  const solid =
    item.type === 'text'
      ? await textSolidParts(item, size, extrusion, outlineText, moment, patienceMs)
      : item.type === 'shape'
        ? await shapeSolidParts(
            item,
            rctx.layerDrawing?.shapePath(item, size, layerAge(item, frame) / rctx.fps) ?? [],
            extrusion,
            patienceMs,
          )
        : { parts: [], notices: [] }
  // A pending solid has no final notices yet, so those recorded earlier stay as they are.
  if (solid.isPending) rctx.markActivePreviewFallbackUsed?.()
  else recordSolidNotices(item.id, solid.notices)
  if (solid.parts.length === 0) return null
  // Depth takes the output scale alone, so content scale makes letters wider and higher but not
  // deeper. Multiplied from the left, it scales the offsets between parts too.
  const scale = [scaleX, 0, 0, 0, 0, scaleY, 0, 0, 0, 0, uniform, 0, 0, 0, 0, 1]
  return {
    key: item.id,
    placement: placed.placement,
    parts: solid.parts.map((part) => ({ ...part, matrix: multiply4(scale, part.matrix) })),
    opacity: transform.opacity,
  }
}
