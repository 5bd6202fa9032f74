/*
 * Defines how crop, blend mode, layer styles and adjustment layers are validated, described and
 * written to the document. For edits of existing layers, check and apply go through the same
 * resolver, which turns ids into distinct layers and refuses the request if one of them is
 * unsuitable. Check discards what it computes and matters only for its refusals; apply repeats the
 * work on the layers as they are at that moment and then writes. Adding an adjustment layer
 * instead checks its placement and builds a new item from a template.
 */
import { STYLED } from '@quobrix/agent-core/catalogue/properties'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { addItem, updateItems } from '@/document/core/item-commands'
import { createTemplateLayer } from '@/document/core/new-items'
import type { ItemType, TimelineItem } from '@/document/records'
import { normalizeCrop } from '@/document/values/crop'
import { refuseInvalid } from '../../core/errors'
import { distinctLayers, drawsPicture, layersName } from '../edit-targets'
import { checkLayerPlacement } from '../layer-placement'
import type { FamiliesOf } from '../operation-family'
import { mergeLayerStyles } from './layer-style-patch'

/**
 * A layer type outside this set makes set_crop refuse the whole request. The wording of that
 * refusal is written out by hand in croppedLayers, so both must change together.
 */
const CROPPED: ReadonlySet<ItemType> = new Set(['video', 'image', 'graphic', 'lottie', 'composition'])

export const LAYER_LOOK_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_crop: {
    check: ({ itemIds }) => void croppedLayers(itemIds),
    describe: ({ itemIds, crop }) => `${crop ? 'Crop' : 'Remove the crop of'} ${layersName(itemIds)}`,
    apply({ itemIds, crop }) {
      // Without a crop the patch carries an explicit undefined, which is how the request removes
      // one. The same patch object goes to every named layer.
      const patch = { crop: crop ? normalizeCrop(crop) : undefined }
      updateItems(croppedLayers(itemIds).map(({ id }) => [id, patch]))
    },
  },
  set_blend_mode: {
    check: ({ itemIds }) => void blendedLayers(itemIds),
    describe: ({ itemIds, blendMode }) => `Blend ${layersName(itemIds)} by ${blendMode}`,
    apply({ itemIds, blendMode }) {
      updateItems(blendedLayers(itemIds).map(({ id }) => [id, { blendMode }]))
    },
  },
  set_layer_styles: {
    check({ itemIds, styles }) {
      // An empty request would otherwise pass the merge below without changing anything.
      if (Object.keys(styles).length === 0) refuseInvalid('Specify a layer style.')
      // The merge runs here for its refusals alone. It is tried on each layer because the result
      // depends on the styles that layer already has, so the same request may hold for one and
      // fail for another.
      for (const { layerStyles } of styledLayers(itemIds)) mergeLayerStyles(layerStyles, styles)
    },
    describe: ({ itemIds, styles }) => `Set ${Object.keys(styles).join(', ')} of ${layersName(itemIds)}`,
    apply({ itemIds, styles }) {
      // Styles are merged layer by layer to keep each one's own settings, then handed over in a
      // single update.
      updateItems(
        styledLayers(itemIds).map(({ id, layerStyles }) => [
          id,
          { layerStyles: mergeLayerStyles(layerStyles, styles) },
        ]),
      )
    },
  },
  add_adjustment_layer: {
    check: ({ trackId, atFrame, durationFrames }) =>
      checkLayerPlacement({ type: 'adjustment', trackId, from: atFrame, durationInFrames: durationFrames }),
    describe: ({ atFrame, durationFrames }) =>
      `Add an adjustment layer at frame ${atFrame} for ${durationFrames} frames`,
    // The canvas size comes from the second argument, not from the request, and is passed on with
    // the placement.
    apply({ trackId, atFrame, durationFrames, label = 'Adjustment layer' }, { width, height }) {
      const layer = createTemplateLayer({
        template: { type: 'timeline-template', itemType: 'adjustment', label },
        placement: {
          trackId,
          from: atFrame,
          durationInFrames: durationFrames,
          canvasWidth: width,
          canvasHeight: height,
        },
      })
      addItem(layer)
    },
  },
}

/**
 * The request is all or nothing: one unsuitable layer refuses it, so no part of the selection is
 * cropped alone. The two resolvers below follow the same rule.
 */
function croppedLayers(itemIds: readonly string[]): TimelineItem[] {
  const layers = distinctLayers(itemIds)
  if (layers.every(({ type }) => CROPPED.has(type))) return layers
  return refuseInvalid('A crop applies to video, images, graphics, Lottie and compound clips.')
}

function blendedLayers(itemIds: readonly string[]): TimelineItem[] {
  const layers = distinctLayers(itemIds)
  if (layers.every(drawsPicture)) return layers
  return refuseInvalid(
    'Blend modes apply to visual layers, and to groups that draw their layers as one (set_group_style compositeAsOne).',
  )
}

function styledLayers(itemIds: readonly string[]): TimelineItem[] {
  const layers = distinctLayers(itemIds)
  if (layers.every(({ type }) => STYLED.includes(type))) return layers
  return refuseInvalid(`Layer styles apply to ${STYLED.join(', ')} layers.`)
}
