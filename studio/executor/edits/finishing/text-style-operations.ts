import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TextItem, TimelineItem } from '@/document/records'
import { applyTextStylePreset, findTextStylePreset } from '@/document/values/text-style-presets'
import { refuseInvalid } from '../../core/errors'
import { clipName, distinctLayers, editableClip, layersName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { styledSpans } from './text-ranges'
import { checkTextStyle, textStylePatch } from './text-style-patch'

export const TEXT_STYLE_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_text_style: {
    check({ itemIds, style }) {
      for (const text of textLayers(itemIds)) checkTextStyle(text, style)
    },
    describe: ({ itemIds, style }) => `Set ${Object.keys(style).join(', ')} of ${layersName(itemIds)}`,
    apply(operation) {
      for (const text of textLayers(operation.itemIds)) updateItem(text.id, textStylePatch(text, operation))
    },
  },
  set_text_preset: {
    check({ itemIds, presetId }) {
      stylePreset(presetId)
      textLayers(itemIds)
    },
    describe: ({ itemIds, presetId }) =>
      `Give ${layersName(itemIds)} the text style ${stylePreset(presetId).label}`,
    apply({ itemIds, presetId, scale }, canvas) {
      for (const text of textLayers(itemIds)) {
        updateItem(text.id, applyTextStylePreset(text, presetId, canvas, scale) as ItemPatch)
      }
    },
  },
  style_text: {
    check: ({ itemId, ranges }) => void styledSpans(checkText(editableClip(itemId)), ranges),
    describe: ({ itemId, ranges: { length } }) =>
      `Style ${counted(length, 'range')} of letters in ${clipName(itemId)}`,
    apply({ itemId, ranges }) {
      const text = checkText(editableClip(itemId))
      updateItem(text.id, { textSpans: styledSpans(text, ranges), spanLayout: 'inline' })
    },
  },
}

function textLayers(itemIds: readonly string[]): TextItem[] {
  return distinctLayers(itemIds).map(checkText)
}

function checkText(layer: TimelineItem): TextItem {
  return layer.type === 'text' ? layer : refuseInvalid('Text styles apply to text layers only.')
}

function stylePreset(presetId: string) {
  return findTextStylePreset(presetId) ?? refuseInvalid('Choose a text style ID from list_finishing_options.')
}
