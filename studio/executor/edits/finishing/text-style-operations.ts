/*
 * Carries out three ways to restyle text: single settings on whole layers, a named style preset,
 * and styles on ranges of letters. Each step that works on layers looks them up again and refuses
 * those that are not text. For single settings, the same patch serves to load fonts, to write the
 * layers and to count lines, so all three deal with the same look. After writing, a note is added
 * for each text that now breaks into more lines.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { counted } from '@quobrix/agent-core/wording/counted'
import { updateItem, updateItems } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import type { TextItem, TimelineItem } from '@/document/records'
import { applyTextStylePreset, findTextStylePreset } from '@/document/values/text-style-presets'
import { waitForTextFaces } from '@/text/fonts/loading'
import { sharedTextMeasurer } from '@/text/layout/text-layout'
import { refuseInvalid } from '../../core/errors'
import { clipName, distinctLayers, editableClip, layersName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { styledSpans } from './text-ranges'
import { checkTextStyle, type SetTextStyle, textStylePatch } from './text-style-patch'
import { tellNewLines } from './text-wraps'

export const TEXT_STYLE_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_text_style: {
    check({ itemIds, style }) {
      // Checked per layer, because settings without a family are judged by the font that the layer
      // already has.
      for (const text of textLayers(itemIds)) checkTextStyle(text, style)
    },
    describe: ({ itemIds, style }) => `Set ${Object.keys(style).join(', ')} of ${layersName(itemIds)}`,
    async prepare(operation) {
      const texts = textLayers(operation.itemIds)
      // Waits for the faces of the new look, as apply measures its lines with them. Without a
      // measurer no lines are counted, so there is nothing to wait for.
      if (sharedTextMeasurer())
        await Promise.all(texts.map((text) => waitForTextFaces(styled(text, operation))))
    },
    apply(operation, _canvas, { notes }) {
      // These records, read before the update, serve as the earlier look when the lines are
      // compared below.
      const texts = textLayers(operation.itemIds)
      updateItems(texts.map((text) => [text.id, textStylePatch(text, operation)]))
      for (const text of texts) {
        const note = tellNewLines(text, styled(text, operation))
        if (note) notes.push(note)
      }
    },
  },
  set_text_preset: {
    check({ itemIds, presetId }) {
      // Both calls matter only for their refusals; the results are dropped.
      stylePreset(presetId)
      textLayers(itemIds)
    },
    describe: ({ itemIds, presetId }) =>
      `Give ${layersName(itemIds)} the text style ${stylePreset(presetId).label}`,
    apply({ itemIds, presetId, scale }, canvas) {
      updateItems(
        textLayers(itemIds).map((text) => [
          text.id,
          applyTextStylePreset(text, presetId, canvas, scale) as ItemPatch,
        ]),
      )
    },
  },
  style_text: {
    // Runs the full styling and discards the spans, so whatever would be refused in apply is
    // refused here first.
    check: ({ itemId, ranges }) => void styledSpans(checkText(editableClip(itemId)), ranges),
    describe: ({ itemId, ranges: { length } }) =>
      `Style ${counted(length, 'range')} of letters in ${clipName(itemId)}`,
    apply({ itemId, ranges }) {
      const text = checkText(editableClip(itemId))
      updateItem(text.id, { textSpans: styledSpans(text, ranges), spanLayout: 'inline' })
    },
  },
}

function styled(text: TextItem, operation: SetTextStyle): TextItem {
  // Keys that the patch sets to undefined override the layer's values, so a reset setting counts
  // as reset in the measurement.
  return { ...text, ...textStylePatch(text, operation) } as TextItem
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
