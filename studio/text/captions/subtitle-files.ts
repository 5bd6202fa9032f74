/*
 * Timed lines become SRT or WebVTT text here, and text tracks embedded in a video file become
 * caption items on the timeline. Both writers pass their cues through the same tidying first, then
 * differ in numbering, separator and escaping. An insertion takes one snapshot of the items store,
 * finds a free height for the captions, and makes an item for each linked clip. The growing list
 * of tracks and the items placed so far are carried from clip to clip, and the store changes only
 * at the end, within one history command.
 */
import { newReason, TextError } from '@/base/text-error'
import { interfaceLanguage, translate } from '@/base/translate'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem } from '@/document/records'
import { defaultCaptionBox } from '@/document/values/caption-box'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { MediaMetadata } from '@/storage/records'
import { createCaptionItem, uniqueLinkedClips } from './caption-items'
import { chooseCaptionTrack } from './caption-tracks'
import {
  type EmbeddedSubtitleTrack,
  readMatroskaSubtitles,
  type SubtitleReadOptions,
} from './matroska-subtitles'
import { PlacedItems } from './placed-items'
import { captionOffset } from './placement'

interface TimedText {
  /** Of the film that the file goes with. */
  startSeconds: number
  /**
   * A cue that does not end after its start is left out of the written files.
   */
  endSeconds: number
  text: string
}

/**
 * Numbers are given after the tidying, so dropped cues leave no gaps in the count. The text goes
 * out unescaped.
 */
export function writeSrt(cues: readonly TimedText[]): string {
  return shownCues(cues)
    .map((cue, at) => `${at + 1}\n${timeSpan(cue, ',')}\n${cue.text}`)
    .join('\n\n')
}

export function writeWebVtt(cues: readonly TimedText[]): string {
  const blocks = shownCues(cues).map((cue) => `${timeSpan(cue, '.')}\n${escapeMarkup(cue.text)}`)
  return `WEBVTT\n\n${blocks.join('\n\n')}`
}

/** The text tracks inside a Matroska or WebM file; rejects only when aborted. */
export function readEmbeddedSubtitleTracks(
  file: Blob,
  options: SubtitleReadOptions = {},
): Promise<EmbeddedSubtitleTrack[]> {
  return readMatroskaSubtitles(file, options)
}

/**
 * The code "und" stands for an undetermined language, so it is passed over for the track's number
 * and codec, where "S_TEXT/UTF8" is shown as "UTF8".
 */
export function subtitleTrackLabel({ name, language, trackNumber, codecId }: EmbeddedSubtitleTrack): string {
  if (name) return name
  if (language !== 'und') return languageName(language)
  return translate('media.embeddedSubtitles.trackInfo', {
    n: trackNumber,
    codec: codecId.replace('S_TEXT/', ''),
  })
}

/** Of the frame's height: what two rows of a line take, so that several languages can be read at once. */
const ROOM_OF_LINES = 0.13

/** Puts the lines over the clips of the medium that play them, above those that stand there. */
export function insertEmbeddedSubtitleTrack(
  media: MediaMetadata,
  track: EmbeddedSubtitleTrack,
): { insertedItemCount: number; trackLabel: string } {
  const trackLabel = subtitleTrackLabel(track)
  const { items, tracks, setTracks, _addItems } = ItemsStore.getState()
  const clips = uniqueLinkedClips(items, media.id)
  if (clips.length === 0) {
    // Thrown before anything in the stores has changed.
    throw new TextError(newReason('errors.subtitlesNotPlaced', { name: media.fileName }))
  }
  const { width, height, fps } = openTimelineCanvas()
  const transform = defaultCaptionBox(width, height)
  // Heights of all captions already made from this medium, wherever in time they stand, with the
  // shift of their presentation added.
  const taken = items.flatMap((item) => {
    if (item.type !== 'subtitle' || item.mediaId !== media.id) return []
    return (item.transform?.y ?? 0) + captionOffset(item.captionPresentation, undefined, width, height).y
  })
  const room = ROOM_OF_LINES * height
  // At a height of 1080 the room is 140.4 and a step 141. With lines at 0 and -100, a box at 0
  // goes to -141, still too near the second, then to -282. All items share the result, so it must
  // be settled before the first is made.
  while (taken.some((y) => Math.abs(y - transform.y) < room)) transform.y -= Math.ceil(room)
  const placed = new PlacedItems(items)
  const added: CaptionItem[] = []
  let allTracks = tracks
  for (const clip of clips) {
    const captions = createCaptionItem({
      clip,
      cues: track.cues,
      timelineFps: fps,
      canvasWidth: width,
      canvasHeight: height,
      trackId: '',
      source: { type: 'subtitle-import', mediaId: media.id },
      styleTemplate: { transform },
      label: trackLabel,
    })
    // Such a clip is skipped, so the returned count can be lower than the number of clips.
    if (!captions) continue
    const choice = chooseCaptionTrack(allTracks, placed, captions, added.at(-1)?.trackId)
    allTracks = [...choice.tracks]
    const item = { ...captions, trackId: choice.track.id }
    // Must come before the next clip's turn, whose choice of track is made against the items
    // placed so far.
    placed.add(item)
    added.push(item)
  }
  if (added.length > 0) {
    runHistoryCommand(
      'INSERT_EMBEDDED_SUBTITLES',
      () => {
        // Tracks go in before the items that name them, and only when the choices made the list
        // longer.
        if (allTracks.length > tracks.length) setTracks(allTracks)
        _addItems(added)
      },
      { count: added.length },
    )
    SelectionStore.getState().selectItems(added.map(({ id }) => id))
  }
  return { insertedItemCount: added.length, trackLabel }
}

/** Players take a bare "<" for the start of a tag and drop what follows; the tags of a look stay. */
function escapeMarkup(text: string): string {
  // The ampersand goes first, or those that the other two replacements bring in would be escaped
  // again.
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return escaped.replace(/&lt;(\/?[biu])&gt;/g, '<$1>')
}

/** An empty line within a text would end its cue. */
function shownCues(cues: readonly TimedText[]): TimedText[] {
  return cues
    .map((cue) => ({ ...cue, text: cue.text.trim().replace(/\n\s*\n/g, '\n') }))
    .filter((cue) => cue.text !== '' && cue.endSeconds > cue.startSeconds)
    .sort((a, b) => a.startSeconds - b.startSeconds)
}

function timeSpan({ startSeconds, endSeconds }: TimedText, separator: ',' | '.'): string {
  return `${timeStamp(startSeconds, separator)} --> ${timeStamp(endSeconds, separator)}`
}

function timeStamp(seconds: number, separator: string): string {
  // Rounded as a whole before it is parted, so that 59.9996 seconds carry over to 00:01:00 instead
  // of giving 1000 milliseconds. Times below zero become zero.
  const milliseconds = Math.max(0, Math.round(seconds * 1000))
  const whole = Math.floor(milliseconds / 1000)
  const parts = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  const clock = parts.map((part) => String(part).padStart(2, '0')).join(':')
  return `${clock}${separator}${String(milliseconds % 1000).padStart(3, '0')}`
}

function languageName(code: string): string {
  try {
    // A malformed code makes this throw; the label is then the code itself.
    return new Intl.DisplayNames(interfaceLanguage(), { type: 'language' }).of(code) ?? code
  } catch {
    return code
  }
}
