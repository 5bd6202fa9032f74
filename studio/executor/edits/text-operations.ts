/*
 * Defines three text edits, each split into a check that refuses bad input, a describe that words
 * the edit, and an apply that writes it through addItem or updateItem. The two edits of existing
 * text find their clip with titleOf in both check and apply, so a caption is turned away even at
 * the moment of writing. Line counts and frames are tested in check alone, so apply relies on
 * check having passed on the same arguments.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { newId } from '@/base/ids'
import { firstOf } from '@/base/known-entries'
import { hanLanguage } from '@/document/core/han-language'
import { addItem, updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { createTextItem } from '@/document/core/new-items'
import type { TextChange, TextItem, TextState } from '@/document/records'
import { textStateOf } from '@/document/values/text-changes'
import { nameOfWords, restyleText } from '@/document/values/text-spans'
import { designedTextLines, findTextStylePreset } from '@/document/values/text-style-presets'
import { refuseInvalid } from '../core/errors'
import { clipName, editableClip } from './edit-targets'
import { checkLayerPlacement } from './layer-placement'
import type { FamiliesOf } from './operation-family'

export const TEXT_OPERATIONS: FamiliesOf<EditOperation> = {
  add_title: {
    check({ trackId, atFrame, durationFrames, stylePresetId }) {
      checkLayerPlacement({ type: 'text', trackId, from: atFrame, durationInFrames: durationFrames })
      if (!stylePresetId || findTextStylePreset(stylePresetId)) return
      refuseInvalid('Choose a text style ID from list_finishing_options.')
    },
    describe: ({ text, atFrame, durationFrames, stylePresetId }) =>
      `Add “${text}”${stylePresetId ? ` in the ${stylePresetId} style` : ''} at frame ${atFrame} for ${durationFrames} frames`,
    apply({ text, trackId, atFrame, durationFrames, stylePresetId }, { width, height }) {
      const title = createTextItem({
        trackId,
        from: atFrame,
        durationInFrames: durationFrames,
        canvasWidth: width,
        canvasHeight: height,
        text,
        label: nameOfWords(text),
        ...(stylePresetId && { textStylePresetId: stylePresetId }),
      })
      // The language is worked out from the words here, as createTextItem is not given one.
      addItem({ ...title, textLanguage: hanLanguage(text) })
    },
  },
  update_text: {
    check: ({ itemId, text }) => checkLines(titleOf(itemId, 'update_text'), [text], 'update_text'),
    describe: ({ itemId, text }) => `Change ${clipName(itemId)} text to “${text}”`,
    apply({ itemId, text }) {
      const title = titleOf(itemId, 'update_text')
      // The label follows the words only while it still equals the name derived from the old ones;
      // a label that differs is kept. When hanLanguage has no answer for the new words, the
      // earlier language stays.
      updateItem(title.id, {
        ...restyleText(title, text),
        ...(title.label === nameOfWords(title.text) && { label: nameOfWords(text) }),
        textLanguage: hanLanguage(text) ?? title.textLanguage,
      } as ItemPatch)
    },
  },
  set_text_changes: {
    check({ itemId, changes }) {
      const title = titleOf(itemId, 'set_text_changes')
      checkLines(
        title,
        changes.map(({ text }) => text),
        'set_text_changes',
      )
      const frames = changes.map(({ frame }) => frame)
      // In a clip of 90 frames, 89 passes and 90 is refused.
      if (frames.some((frame) => frame >= title.durationInFrames)) {
        refuseInvalid('Text changes must start inside the clip, counted from its start.')
      }
      // Frames 0, 30, 30 leave a set of two, fewer than three. Two changes on one frame could both
      // match the same present change in rewordChanges and share its id.
      if (new Set(frames).size < frames.length) refuseInvalid('Give each text change one frame.')
    },
    // The changes may arrive in any order, so the earliest is found in a sorted copy. firstOf is
    // reached only when there is at least one.
    describe: ({ itemId, changes }) =>
      changes.length === 0
        ? `Remove the text changes of ${clipName(itemId)}`
        : `Change the text of ${clipName(itemId)} ${counted(changes.length, 'time')}, first to “${firstOf(changes.toSorted(byFrame)).text}”`,
    apply({ itemId, changes }) {
      const title = titleOf(itemId, 'set_text_changes')
      const next = rewordChanges(title, changes)
      // An empty request still leaves the changes that have a source, so the field is cleared only
      // when none of either sort remain.
      updateItem(title.id, { textChanges: next.length > 0 ? next : undefined })
    },
  },
}

/** Changes that belong to something else, a preset for instance, stay as they are. */
function rewordChanges(title: TextItem, wanted: readonly { frame: number; text: string }[]): TextChange[] {
  const present = title.textChanges ?? []
  // The state runs along the sorted frames. With an own change at 30 and 10, 30 and 50 wanted, 10
  // restyles the title's state, 30 restyles its recorded state and keeps its id, and 50 builds on
  // the reworded 30.
  let shown: TextState = textStateOf(title)
  const own = wanted.toSorted(byFrame).map(({ frame, text }): TextChange => {
    const known = present.find((change) => !change.source && change.frame === frame)
    shown = restyleText(known ? textStateOf(known) : shown, text)
    return { ...shown, id: known?.id ?? newId(), frame }
  })
  // Own changes at frames that are not asked for again drop out here, because the list is rebuilt
  // from the sourced and the wanted ones.
  return [...present.filter((change) => change.source), ...own].sort(byFrame)
}

function titleOf(itemId: string, operation: string): TextItem {
  const item = editableClip(itemId)
  if (item.type === 'text' && item.textRole !== 'caption') return item
  return refuseInvalid(`Use set_caption_text for captions; ${operation} applies only to native text layers.`)
}

/**
 * A title for which designedTextLines finds no parts takes any number of lines. An empty list of
 * texts passes too, which lets set_text_changes remove changes from a designed title.
 */
function checkLines(title: TextItem, texts: readonly string[], operation: string): void {
  const parts = designedTextLines(title)
  if (!parts || texts.every((text) => text.split('\n').length === parts.length)) return
  refuseInvalid(
    `This text is laid out in ${parts.length} parts, one per line: give ${operation} ${parts.length} lines of text, separated by line breaks.`,
  )
}

function byFrame(a: { frame: number }, b: { frame: number }): number {
  return a.frame - b.frame
}
