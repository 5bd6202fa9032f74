/*
 * Copies or cuts the selected keys of the open clip and pastes them at the playhead, into
 * whichever clip is open by then. Copying stores frames relative to the earliest key; pasting adds
 * the playhead's place in the clip and sorts out what cannot go there. A cut changes nothing in
 * the document at first: its refs wait in the store, and the paste removes those keys in the same
 * history step that inserts the new ones.
 */
import { DISCRETE_PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'
import type { FrameRange, KeyframeRef } from '@/editing/records'
import { KeyframeEditorStore } from './editor-store'
import { editSheetKeys } from './key-drag'
import { insertKeyframes, type NewRowKey, removeKeyframesByRef } from './key-edits'
import { clampFrame } from './key-moves'
import { blockedRangesOf, type KeySheet, openKeySheet, refsOf } from './key-sheet'

interface KeyframeClipboard {
  /** Frames count from the first of them. */
  keyframes: readonly NewRowKey[]
  /** Where cut keys stand until they are pasted. */
  cut: { itemId: string; refs: readonly KeyframeRef[] } | null
}

export const KeyframeClipboardStore = createStore<KeyframeClipboard>(() => ({ keyframes: [], cut: null }))

export function copySelectedKeyframes(isCut = false): void {
  const { itemId, selectedIds } = KeyframeEditorStore.getState()
  const sheet = openKeySheet(itemId)
  const metas = sheet ? [...selectedIds].flatMap((id) => sheet.metaById.get(id) ?? []) : []
  // With nothing to copy, the clipboard keeps what it had.
  if (!sheet || metas.length === 0) return
  // Roving keys can stand between frames, hence the rounding. Keys on 12 and 20 are stored as 0
  // and 8.
  const first = Math.round(metas.reduce((least, { keyframe }) => Math.min(least, keyframe.frame), Infinity))
  const keyframes = metas.map(({ property, keyframe }): NewRowKey => {
    // The id stays behind, as a paste makes new keys; easing, speeds and roving go along.
    const { id: _id, value, discreteValue, ...timing } = keyframe
    const lane = sheet.keyframes?.properties.find((entry) => entry.property === property)
    return {
      ...timing,
      property,
      frame: Math.round(keyframe.frame) - first,
      value: discreteValue ?? value,
      ...(lane?.colorInterpolation && { colorInterpolation: lane.colorInterpolation }),
    }
  })
  const cut = isCut ? { itemId: sheet.item.id, refs: refsOf(sheet, selectedIds) } : null
  // A plain copy after a cut sets `cut` to null, so the keys cut before simply stay where they
  // are.
  KeyframeClipboardStore.setState({ keyframes, cut })
}

/** At the playhead; what was cut moves there. One step. */
export function pasteKeyframes(): void {
  const sheet = openKeySheet(KeyframeEditorStore.getState().itemId)
  const { keyframes, cut } = KeyframeClipboardStore.getState()
  if (!sheet || keyframes.length === 0) return
  const { payloads, skippedUnsupported, skippedBlocked } = planKeyframePaste({
    keyframes,
    item: sheet.item,
    anchorFrame: PlaybackStore.getState().currentFrame - sheet.item.from,
    availableProperties: availableProperties(sheet),
    blockedRanges: blockedRangesOf(sheet.item),
  })
  // If no key finds a place, nothing is removed and the cut goes on waiting.
  if (payloads.length > 0) {
    const itemId = sheet.item.id
    editSheetKeys('PASTE_KEYFRAMES', { itemId, count: payloads.length }, function* () {
      // The cut keys go first, so that a paste onto their own frames does not meet them. If their
      // clip was deleted meanwhile, the paste still goes ahead.
      if (cut && ItemsStore.getState().itemById.has(cut.itemId)) {
        yield* removeKeyframesByRef(cut.itemId, cut.refs)
      }
      // The copied keys remain, so a second paste inserts them again without removing anything.
      KeyframeClipboardStore.setState({ cut: null })
      return yield* insertKeyframes(itemId, payloads)
    })
  }
  // Both reasons share one notice with one total; its description names the unsupported properties
  // first.
  const skipped = skippedUnsupported + skippedBlocked
  if (skipped > 0) {
    notices.info(translate('timeline.keyframeEditor.pasteSkipped', { count: skipped }), {
      description: translate(
        `timeline.keyframeEditor.${skippedUnsupported > 0 ? 'pasteUnsupported' : 'pasteBlocked'}`,
      ),
    })
  }
}

function planKeyframePaste({
  keyframes,
  item,
  anchorFrame,
  availableProperties: available,
  blockedRanges,
}: {
  keyframes: readonly NewRowKey[]
  item: TimelineItem
  anchorFrame: number
  availableProperties: ReadonlySet<string>
  blockedRanges: readonly FrameRange[]
}): { payloads: NewRowKey[]; skippedUnsupported: number; skippedBlocked: number } {
  const supported = keyframes.filter(({ property }) => available.has(property))
  const placed = supported.map((key) => ({
    ...key,
    frame: clampFrame(anchorFrame + key.frame, item.durationInFrames),
  }))
  // A key that falls into a transition is dropped and counted, not pushed to its edge as in a
  // move.
  const payloads = placed.filter(
    ({ frame }) => !blockedRanges.some(({ start, end }) => frame >= start && frame < end),
  )
  return {
    payloads,
    skippedUnsupported: keyframes.length - supported.length,
    skippedBlocked: placed.length - payloads.length,
  }
}

function availableProperties({ item, rows }: KeySheet): Set<string> {
  // Stepped properties are added by the clip's type, so they can be pasted even where no row shows
  // them yet.
  const stepped = DISCRETE_PROPERTY_DEFINITIONS.filter(({ appliesTo }) => appliesTo.includes(item.type))
  return new Set([...rows.map(({ property }) => property), ...stepped.map(({ key }) => key)])
}
