import { propertyDefinition, VISUAL } from '@quobrix/agent-core/catalogue/properties'
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf } from '@/base/known-entries'
import { enclosingGroup } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups, linkedAudioItemOf } from '@/document/core/linked-clips'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { watchTracks } from '@/editing/cut-notice'
import { findClip, findClips, findEditableClips } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'

const AUDIBLE: ReadonlySet<TimelineItem['type']> = new Set(['video', 'audio', 'composition'])

/** Compound clips too: their own fields change here, not their contents. */
export function editableClip(itemId: string): TimelineItem {
  return firstOf(findEditableClips([itemId], { compound: true }))
}

/** For operations that change each layer by itself, where a second mention is a mistake. */
export function distinctLayers(itemIds: readonly string[]): TimelineItem[] {
  const layers = findEditableClips(itemIds, { compound: true })
  return layers.length === itemIds.length ? layers : refuseInvalid('Choose each clip once per operation.')
}

/** The clips that carry the sound of these. */
export function audibleClips(itemIds: readonly string[]): TimelineItem[] {
  const clips = findClips(itemIds)
  if (!clips.every(({ type }) => AUDIBLE.has(type))) {
    refuseInvalid('Only video, audio and compound clips have a volume.')
  }
  return findEditableClips(
    clips.map((clip) => soundOf(clip).id),
    { compound: true },
  )
}

/** The linked clip that a video or compound clip is heard through, as after most imports, else the clip itself. */
function soundOf(clip: TimelineItem): TimelineItem {
  if (clip.type !== 'video' && clip.type !== 'composition') return clip
  return linkedAudioItemOf(ItemsStore.getState().items, clip) ?? clip
}

/** Who has the property: that of a sound is heard from the clip that carries it. */
export function ownerOfProperty(clip: TimelineItem, property: string): TimelineItem {
  const isHeard =
    propertyDefinition(property)?.group === 'audio' || parsePropertyKey(property)?.kind === 'audioMix'
  return isHeard ? soundOf(clip) : clip
}

export function visualClips(itemIds: readonly string[]): TimelineItem[] {
  const clips = findEditableClips(itemIds, { compound: true })
  if (clips.every(({ type }) => type !== 'audio')) return clips
  return refuseInvalid('Audio clips have no place on the canvas. Choose visual clips.')
}

/** Layers with a picture of their own, and groups that draw their layers as one. */
export function drawsPicture(item: TimelineItem): boolean {
  return VISUAL.includes(item.type) || item.groupStyle?.compositeAsOne === true
}

/** How lines end that tell of an edit which takes linked clips along. */
export function linkedNote(itemIds: readonly string[]): string {
  const { items } = ItemsStore.getState()
  const takesLinked = useTimelineStore.getState().linkedSelectionEnabled
  const ids = findClips(itemIds).map(({ id }) => id)
  return takesLinked && expandToLinkGroups(items, ids).length > ids.length ? '; linked clips follow' : ''
}

/** Begin before an edit that adds or takes time: the sentence that tells which other tracks it has cut, or nothing. */
export function watchCutsAlong(itemIds: readonly string[], trackIds?: readonly string[]): () => string {
  const findNotes = watchCutNotes(itemIds, trackIds)
  return () =>
    findNotes()
      .map((note) => ` ${note}.`)
      .join('')
}

/** The same for the notes of a batch. */
export function watchCutNotes(itemIds: readonly string[], trackIds?: readonly string[]): () => string[] {
  const findCutTracks = watchTracks(itemIds, trackIds)
  return () => {
    const names = findCutTracks().map((name) => quoteOutside(name))
    return names.length > 0
      ? [`Also cut: ${names.join(', ')}. Undo it and turn off the sync lock of a track that is to stay whole`]
      : []
  }
}

/** The layers in the named groups that are not named themselves. */
export function otherLayersOfGroups(itemIds: readonly string[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  const named = new Set(itemIds)
  return items.filter(
    (item) => !named.has(item.id) && enclosingGroup(item, itemById, ({ id }) => named.has(id)),
  )
}

/** For the notes of a batch, before an edit that changes a group without its layers. */
export function layersStayNotes(itemIds: readonly string[]): string[] {
  const ids = otherLayersOfGroups(itemIds).map(({ id }) => id)
  return ids.length > 0 ? [`The layers of the group stay: name them too (${ids.join(', ')})`] : []
}

/** As the person who approves an edit reads it. */
export function clipName(itemId: string): string {
  const { label, type } = findClip(itemId)
  return quoteOutside(label || type)
}

/** One layer by its name, several by their number. */
export function layersName(itemIds: readonly string[]): string {
  return itemIds.length === 1 ? clipName(firstOf(itemIds)) : `${itemIds.length} layers`
}

export function trackName(trackId: string): string {
  return outsideText(ItemsStore.getState().tracks.find(({ id }) => id === trackId)?.name ?? trackId)
}
