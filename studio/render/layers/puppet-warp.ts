import { type PosedMesh, posePuppetMesh, puppetPinPlaces } from '@/animation/puppet/puppet-mesh'
import { isCornerPinActive } from '@/document/values/corner-pin'
import type { LayerDrawRequest } from '../records'

/** The layer's mesh as its pins bend it, px of the upright box; null while nothing bends it. */
export function posedMeshAt({ item, transform, frame, rctx }: LayerDrawRequest): PosedMesh | null {
  const { puppet } = item
  if (!puppet?.pins.length || isCornerPinActive(item.cornerPin)) return null
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const places = puppetPinPlaces(item, keyframes, frame - item.from, rctx.canvasSettings.fps)
  return posePuppetMesh(puppet, places, transform.width, transform.height)
}
