import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { capturePuppetMesh } from '@/animation/puppet/puppet-mesh'
import { updateItem } from '@/document/core/item-commands'
import type { ItemType, Puppet } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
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
        ? `Bend ${clipName(itemId)} by ${pins.length} pin${pins.length === 1 ? '' : 's'}`
        : `Remove the puppet pins of ${clipName(itemId)}`,
    async prepare(operation, { signal }) {
      const { itemId, pins, mesh = 'medium', meshFrame } = operation
      const layer = editableClip(itemId)
      const isRead = layer.puppet?.mesh && operation.mesh === undefined && meshFrame === undefined
      if (!pins?.length || isRead) return
      const { renderLayerAlone } = await import('@/render/layers/layer-alone')
      const frame = layer.from + (meshFrame ?? 0)
      const canvas = openTimelineCanvas()
      meshOf.set(operation, await capturePuppetMesh(layer, frame, mesh, canvas, signal, renderLayerAlone))
    },
    apply(operation) {
      const { id, puppet } = editableClip(operation.itemId)
      const pins = operation.pins ?? []
      const gone = puppet?.pins.filter((pin) => !pins.some((kept) => kept.id === pin.id)) ?? []
      for (const pin of gone) {
        removeKeyframesForProperty(id, `puppetPin:${pin.id}:x`)
        removeKeyframesForProperty(id, `puppetPin:${pin.id}:y`)
      }
      const mesh = meshOf.get(operation) ?? puppet?.mesh
      updateItem(id, { puppet: pins.length > 0 ? { pins, ...(mesh && { mesh }) } : undefined })
    },
  },
}

function checkPuppet(operation: SetPuppet): void {
  const { itemId, pins, meshFrame = 0 } = operation
  const layer = editableClip(itemId)
  if (!BENDABLE.has(layer.type)) {
    refuseField({
      ...{ code: 'not_allowed', pointer: '/itemId' },
      message:
        'A puppet bends a layer that draws content: video, image, text, shape, Lottie, compound clip or graphic.',
    })
  }
  if (meshFrame >= layer.durationInFrames) {
    refuseField({
      ...{ code: 'invalid', pointer: '/meshFrame' },
      message: `meshFrame is clip-relative: use a frame below ${layer.durationInFrames}.`,
    })
  }
  if (new Set(pins?.map(({ id }) => id)).size < (pins?.length ?? 0)) {
    refuseField({ code: 'invalid', pointer: '/pins', message: 'Give each pin its own ID.' })
  }
  if (meshOf.get(operation) !== null) return
  refuseField({
    ...{ code: 'invalid', pointer: '/meshFrame' },
    message: `The layer shows nothing at clip frame ${meshFrame} to read its shape from: give a meshFrame where it shows.`,
  })
}
