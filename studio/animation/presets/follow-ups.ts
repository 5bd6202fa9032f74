/*
 * Brings derived animation up to date after an edit by comparing the snapshot from before it with
 * what the stores hold now. One entry point moves the keys of exits along with the ends of clips.
 * The other first renews decoded letters and then, for texts that follow a caption, the keys that
 * time their words. Both take the ids that the edit changed or added and write their results back
 * to the stores.
 */
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { EditorSnapshot, ItemChanges, TextItem, TimelineItem } from '@/document/records'
import { applyAnimatorTextPreset } from './animator-presets'
import { layerWithKeys, timedByWords, writeLayers } from './apply-presets'
import { findPreset } from './catalogue'
import { regenerateDecodeChanges } from './decoding-looks'
import { moveApplicationKeys, planExitMovesAfterLengthChange } from './exit-moves'
import { addLaneKeys, changeLaneKeys, type Layer } from './layer-lanes'
import { applicationsByKeys } from './preset-applications'

/** Keeps exits at the ends of clips that became longer or shorter, and of the last pieces of cut ones. */
export function refreshPresetExits(before: EditorSnapshot, { changed, added }: ItemChanges): void {
  const layers = [...changed, ...added].flatMap((id) => layerWithKeys(id) ?? []).filter(hasExit)
  if (layers.length === 0) return
  const changedIds = new Set(changed)
  // Holds changed clips as they were before the edit. A new piece is not in here, so its past is
  // looked up through the clip that it was cut from.
  const itemsBefore = new Map(
    before.items.flatMap((item) => (changedIds.has(item.id) ? [[item.id, item] as const] : [])),
  )
  const { itemById } = ItemsStore.getState()
  const pieces = added.flatMap((id) => itemById.get(id) ?? []).filter(({ originId }) => originId)
  const keyframesBefore = new Map(before.keyframes.map((entry) => [entry.itemId, entry]))
  const moved = layers.flatMap((layer): Layer[] => {
    const { item, keyframes } = layer
    const earlier = itemsBefore.get(item.id) ?? clipCutInto(item, itemsBefore)
    // With the length unchanged the exit still ends where it did, so nothing is planned.
    if (!earlier || !keyframes || earlier.durationInFrames === item.durationInFrames) return []
    // If a clip of 100 frames at 0 is cut at 40, the first piece ends at 40 and the second starts
    // there, so the first is skipped and the second gets the exit.
    if (pieces.some((piece) => isLaterPiece(piece, item))) return []
    // When a clip shrinks from 100 to 80 frames and its exit's last key was at 95, four before the
    // last frame, the shift is 79 - 4 - 95 = -20 and the key lands on 75. An exit without room is
    // parked and its keys stay put.
    const { moves, parked } = planExitMovesAfterLengthChange(layer, {
      item: earlier,
      keyframes: keyframesBefore.get(earlier.id),
    })
    const isSameParked = parked.join() === (item.parkedExitIds ?? []).join()
    return [
      {
        item: isSameParked
          ? item
          : patchItem(item, { parkedExitIds: parked.length > 0 ? parked : undefined }),
        keyframes: moveApplicationKeys(keyframes, moves),
      },
    ]
  })
  writeLayers(...moved)
}

/** Renews what the words do by themselves: letters that decode, and looks that follow a caption's words. */
export function refreshDecodeTextChanges(before: EditorSnapshot, { changed, added }: ItemChanges): void {
  // `items` is read before the decode step writes, so the loop at the end walks the texts as they
  // were then.
  const { itemById, items, _updateItems } = ItemsStore.getState()
  const touched = new Set([...changed, ...added])
  const edited = [...touched].flatMap((id) => itemById.get(id) ?? [])
  const { fps } = useTimelineStore.getState()
  const texts = edited.filter((item) => item.type === 'text' && item.textAnimators?.length)
  if (texts.length > 0) {
    const ids = new Set(texts.map(({ id }) => id))
    const itemsBefore = new Map(
      before.items.flatMap((item) => (ids.has(item.id) ? [[item.id, item] as const] : [])),
    )
    _updateItems(
      texts.flatMap((item) => {
        const earlier = itemsBefore.get(item.id)
        // Fields are compared by identity, so a new array with equal content counts as a change.
        // An added text has no earlier state and is worked out anew.
        const isSame = earlier && DECODE_FIELDS.every((field) => earlier[field] === item[field])
        const changes = isSame ? undefined : regenerateDecodeChanges(item as TextItem, fps)
        // Equal results are dropped here, so an edit that leaves the letters alike causes no
        // write.
        if (!changes || JSON.stringify(changes) === JSON.stringify(item.textChanges ?? [])) return []
        return [[item.id, { textChanges: changes.length > 0 ? changes : undefined }] as const]
      }),
    )
  }
  // A caption that moves also affects texts that the edit did not touch, so the loop goes over all
  // texts.
  if (edited.some(({ type }) => type === 'subtitle' || type === 'text')) {
    for (const item of items) if (item.type === 'text') followSpokenWords(item, touched, fps)
  }
}

/**
 * What the decoded letters are computed from. `textChanges` is not listed, so an edit to the
 * changes alone does not bring the decoded ones back.
 */
const DECODE_FIELDS = [
  'text',
  'textSpans',
  'spanLayout',
  'durationInFrames',
  'textAnimators',
] as const satisfies readonly (keyof TimelineItem)[]

function hasExit({ keyframes }: Layer): boolean {
  return (
    keyframes !== undefined && [...applicationsByKeys(keyframes).values()].some(({ slot }) => slot === 'out')
  )
}

/** The clip that this new piece was cut from in the same step. */
function clipCutInto(
  piece: TimelineItem,
  itemsBefore: ReadonlyMap<string, TimelineItem>,
): TimelineItem | undefined {
  // A clip without an `originId` counts as its own origin, so a first cut and later cuts are
  // matched alike.
  const clips = [...itemsBefore.values()].filter(
    ({ id, originId, type }) => type === piece.type && (originId ?? id) === piece.originId,
  )
  // Of clips at 0 and 60, a new piece at 80 comes from the one at 60: the latest start before it.
  return clips.filter(({ from }) => from < piece.from).sort((a, b) => b.from - a.from)[0]
}

/** The exit of a cut clip goes with its last piece. */
function isLaterPiece(piece: TimelineItem, item: TimelineItem): boolean {
  // The track counts too, so a piece moved to another track does not take the exit away.
  return piece.originId === item.originId && piece.trackId === item.trackId && piece.from >= itemEnd(item)
}

/** Words are said elsewhere once the caption or the text has moved. */
function followSpokenWords(item: TextItem, touched: ReadonlySet<string>, fps: number): void {
  // Animators of one application share an entry, so its keys are renewed once, not once for each
  // animator.
  const sources = new Map((item.textAnimators ?? []).map(({ source }) => [source?.applicationId, source]))
  for (const source of sources.values()) {
    const { wordsFrom } = source?.options ?? {}
    if (!source || !wordsFrom || !(touched.has(item.id) || touched.has(wordsFrom))) continue
    const { preset } = findPreset(source.presetId)
    const options = timedByWords(item, source.options ?? {}, fps)
    // Looked up anew in each round because the decode step or an earlier round may have written to
    // this text; patching `item` instead would bring back its older state.
    const layer = layerWithKeys(item.id)
    if (!layer || !preset || !('engine' in preset) || preset.engine !== 'animators') continue
    // Unchanged word frames mean that the keys already fit.
    if (options.unitFrames?.join() === source.options?.unitFrames?.join()) continue
    const { applicationId } = source
    // The same application id is passed in, so the renewed keys still belong to the look that the
    // text carries.
    const { keys = [] } = applyAnimatorTextPreset(preset, item, options, { fps, applicationId })
    const renewed = new Set(keys.map(({ property }) => property))
    const own = layer.keyframes ?? { itemId: item.id, properties: [] }
    // The lanes about to be filled are emptied first, or keys at the old word times would stay
    // among the new ones. Other lanes keep their keys.
    const cleared = changeLaneKeys(own, (lane, { property }) => (renewed.has(property) ? [] : lane))
    // The new options are stored with the keys, since the next comparison of word frames reads
    // them from the source.
    writeLayers({
      item: patchItem(layer.item, {
        textAnimators: layer.item.textAnimators?.map((animator) =>
          animator.source?.applicationId === applicationId
            ? { ...animator, source: { ...source, options } }
            : animator,
        ),
      }),
      keyframes: addLaneKeys(
        cleared,
        keys.map((lane) => ({ kind: 'scalar', ...lane })),
      ),
    })
  }
}
