/*
 * Sets or removes the pins that bend a layer, together with the mesh of the layer's shape. Reading
 * that shape needs the renderer, so the asynchronous prepare step does it and leaves the result in
 * a weak map for apply, which stays synchronous. The operation object itself is the key, so the
 * steps must receive the same object and not a copy. A null left by prepare makes a later check
 * refuse the operation.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { capturePuppetMesh } from '@/animation/puppet/puppet-mesh'
import { updateItem } from '@/document/core/item-commands'
import type { ItemType, Puppet, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { removeOrphanedKeys } from '@/editing/keys/orphaned-keys'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { refuseField } from '../refusals'

type SetPuppet = Extract<FinishingOperation, { type: 'set_puppet' }>

const BENDABLE: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'text',
  'shape',
  'lottie',
  'composition',
  'graphic',
])

/** The shape of each layer at its mesh frame, read while the batch is prepared; null where nothing shows. */
const meshOf = new WeakMap<SetPuppet, Puppet['mesh'] | null>()

export const PUPPET_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_puppet: {
    check: checkPuppet,
    describe: ({ itemId, pins }) =>
      pins?.length
        ? `Bend ${clipName(itemId)} by ${counted(pins.length, 'pin')}`
        : `Remove the puppet pins of ${clipName(itemId)}`,
    async prepare(operation, { signal }) {
      const { itemId, pins } = operation
      const layer = editableClip(itemId)
      // A stored mesh is used again unless the request names a density or a frame, so moving pins
      // alone does not render the layer.
      const isRead = layer.puppet?.mesh && operation.mesh === undefined && operation.meshFrame === undefined
      if (!pins?.length || isRead) return
      // Imported here so that the renderer is loaded only when a shape has to be read.
      const { renderLayerAlone } = await import('@/render/layers/layer-alone')
      const density = operation.mesh ?? layer.puppet?.mesh?.density ?? 'medium'
      const frame = meshFrameOf(operation, layer)
      const canvas = openTimelineCanvas()
      // The mesh frame counts from the start of the clip, the capture from the start of the
      // timeline: a clip from 100 with mesh frame 12 is read at 112.
      const at = layer.from + frame
      const mesh = await capturePuppetMesh(layer, at, density, canvas, signal, renderLayerAlone)
      // A null result is stored as null, which check tells apart from a missing entry. Density and
      // frame are kept with the mesh, as later requests fall back on them.
      meshOf.set(operation, mesh && { ...mesh, density, frame })
    },
    apply(operation) {
      const { id, puppet } = editableClip(operation.itemId)
      const pins = operation.pins ?? []
      // Without a new capture the mesh already on the layer stays.
      const mesh = meshOf.get(operation) ?? puppet?.mesh
      // Missing and empty pins both clear the whole puppet, its mesh included.
      updateItem(id, { puppet: pins.length > 0 ? { pins, ...(mesh && { mesh }) } : undefined })
      // Must follow the update, since keys are judged against the pins that remain.
      removeOrphanedKeys(id)
    },
  },
}

/** A trimmed clip may no longer have the frame that its mesh was read from. */
function meshFrameOf({ meshFrame }: SetPuppet, { puppet, durationInFrames }: TimelineItem): number {
  // A stored frame 80 on a clip trimmed to 50 frames becomes 49. A requested frame is not clamped,
  // so the range check can refuse it.
  return meshFrame ?? Math.min(puppet?.mesh?.frame ?? 0, durationInFrames - 1)
}

function checkPuppet(operation: SetPuppet): void {
  const { itemId, pins } = operation
  const layer = editableClip(itemId)
  const meshFrame = meshFrameOf(operation, layer)
  if (!BENDABLE.has(layer.type)) {
    refuseField({
      code: 'not_allowed',
      pointer: '/itemId',
      message:
        'A puppet bends a layer that draws content: video, image, text, shape, Lottie, compound clip or graphic.',
    })
  }
  if (meshFrame >= layer.durationInFrames) {
    refuseField({
      code: 'invalid',
      pointer: '/meshFrame',
      message: `meshFrame is clip-relative: use a frame below ${layer.durationInFrames}.`,
    })
  }
  // The set drops repeated IDs: a, b, a leaves 2 of 3 and is refused. Without pins both sides are
  // 0 and the test passes.
  if (new Set(pins?.map(({ id }) => id)).size < (pins?.length ?? 0)) {
    refuseField({ code: 'invalid', pointer: '/pins', message: 'Give each pin its own ID.' })
  }
  // Before prepare the entry is undefined and passes; only the null of a capture that found
  // nothing goes on to the refusal.
  if (meshOf.get(operation) !== null) return
  refuseField({
    code: 'invalid',
    pointer: '/meshFrame',
    message: `The layer shows nothing at clip frame ${meshFrame} to read its shape from: give a meshFrame where it shows.`,
  })
}
