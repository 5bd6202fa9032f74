/*
 * Reads the subtitle tracks out of a film's file and lets the person insert one as captions. The
 * picker store supplies the medium and its opened file, `useTracks` reads that file while a
 * progress bar shows, and a click on a row goes to `pickTrack`. Failures of reading and of
 * inserting both return to the store as `errorMessage`, which appears below the list while the
 * dialog stays open.
 */
import { useEffect, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { errorText, reasonOf } from '@/base/text-error'
import { interfaceLanguage, type TextIn, translate as translateText } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { EmbeddedSubtitleTrack } from '@/text/captions/matroska-subtitles'
import {
  insertEmbeddedSubtitleTrack,
  readEmbeddedSubtitleTracks,
  subtitleTrackLabel,
} from '@/text/captions/subtitle-files'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import './embedded-subtitle-picker.css'
import { EmbeddedSubtitlePickerStore, extractionErrorText } from './embedded-subtitles'

/** The subtitle tracks of a film; the one that is picked becomes captions over its clips. */
export function EmbeddedSubtitlePicker() {
  const translate = useTranslate()
  const { media, blob, errorMessage, returnFocus, close } = useStore(
    EmbeddedSubtitlePickerStore,
    (state) => state,
  )
  // The store sets both together and clears both on closing, so this is the closed state.
  if (!media || !blob) return null
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogContent onCloseAutoFocus={returnFocus}>
        <DialogHeading title={translate('media.embeddedSubtitles.title')} description={media.fileName} />
        <TrackList key={media.id} media={media} blob={blob} />
        {errorMessage && (
          <p role="alert" className="quobrix-subtitle-error">
            {errorMessage}
          </p>
        )}
      </DialogContent>
    </Dialog>
  )
}

function TrackList({ media, blob }: { media: MediaMetadata; blob: Blob }) {
  const translate = useTranslate()
  const { tracks, progress } = useTracks(media, blob)
  // Null means still reading; an empty list means that reading has ended.
  if (!tracks) {
    const label = translate('media.embeddedSubtitles.reading', {
      name: media.fileName,
    })
    return <Progress value={progress} aria-label={label} />
  }
  // A failed read also ends up here, with its error shown below by the dialog.
  if (tracks.length === 0) {
    return <p>{translate('media.embeddedSubtitles.none')}</p>
  }
  // The answer is one of these same objects, so the rows can compare by identity.
  const suggested = suggestTrack(tracks)
  return (
    <div className="quobrix-subtitle-tracks">
      {tracks.map((track) => (
        <TrackRow key={track.trackNumber} track={track} isSuggested={track === suggested} />
      ))}
    </div>
  )
}

function TrackRow({ track, isSuggested }: { track: EmbeddedSubtitleTrack; isSuggested: boolean }) {
  const translate = useTranslate()
  const { trackNumber, codecId, cues, forced, default: isDefault } = track
  const text = (name: TextIn<'media.embeddedSubtitles'>, values?: Record<string, string | number>) =>
    translate(`media.embeddedSubtitles.${name}`, values)
  // The badge for the automatic choice gives way to the file's own forced and default badges,
  // though `aria-current` still marks the row. A codec of `S_TEXT/UTF8` is shown as `UTF8`.
  return (
    <button type="button" aria-current={isSuggested || undefined} onClick={() => pickTrack(track)}>
      <span>
        <strong dir="auto">{subtitleTrackLabel(track)}</strong>
        {forced && <em>{text('badgeForced')}</em>}
        {isDefault && <em>{text('badgeDefault')}</em>}
        {isSuggested && !forced && !isDefault && <em>{text('badgeAutoPick')}</em>}
      </span>
      <small>{text('trackInfo', { n: trackNumber, codec: codecId.replace('S_TEXT/', '') })}</small>
      <small>{text('cuesCount', { count: cues.length })}</small>
    </button>
  )
}

/** Null until the file is read to its end, which takes a while for a long film. */
function useTracks(
  media: MediaMetadata,
  blob: Blob,
): { tracks: readonly EmbeddedSubtitleTrack[] | null; progress: number } {
  const [tracks, setTracks] = useState<readonly EmbeddedSubtitleTrack[] | null>(null)
  const [progress, setProgress] = useState(0)
  useEffect(() => {
    // Each effect run has its own controller, so closing the dialog or changing the file stops
    // only the reading that belongs to it.
    const reading = new AbortController()
    // A percentage: 50 of 200 bytes read gives 25.
    const onProgress = ({ bytesRead, totalBytes }: { bytesRead: number; totalBytes: number }) =>
      setProgress((100 * bytesRead) / totalBytes)
    readEmbeddedSubtitleTracks(blob, { signal: reading.signal, onProgress }).then(setTracks, (error) => {
      // The cleanup below caused this one; there is nothing left to tell the person.
      if (isAbortError(error)) return
      // Ends the progress bar, which would otherwise stay for as long as `tracks` is null.
      setTracks([])
      EmbeddedSubtitlePickerStore.getState().setError(extractionErrorText(error, media))
    })
    return () => reading.abort()
  }, [media, blob])
  return { tracks, progress }
}

function pickTrack(track: EmbeddedSubtitleTrack): void {
  // Reads the store at the moment of the click; without a medium there is nothing to insert into.
  const { media, setError, close } = EmbeddedSubtitlePickerStore.getState()
  if (!media) return
  try {
    const { insertedItemCount: count, trackLabel: label } = insertEmbeddedSubtitleTrack(media, track)
    // Comes after the insertion, so that a throw leaves the dialog open to show the error.
    close()
    // A count of 0 is no failure: the dialog closes and the notice says that no cue fell in range.
    const message =
      count > 0
        ? translateText('media.embeddedSubtitles.inserted', {
            count,
            label,
          })
        : translateText('media.embeddedSubtitles.noneInRange', {
            label,
          })
    MediaLibraryStore.getState().showNotification({ type: 'success', message })
  } catch (error) {
    const fallback = translateText('media.embeddedSubtitles.insertFailed')
    setError(errorText(reasonOf(error), fallback))
  }
}

/** What the file prefers, else the person's language, else the fullest. */
function suggestTrack(tracks: readonly EmbeddedSubtitleTrack[]): EmbeddedSubtitleTrack | undefined {
  // Without a default or a language match, tracks of 120, 900 and 900 cues give the second, as
  // sorting keeps the order of equals. The copy spares the component's state from being sorted in
  // place, and an empty list gives undefined.
  const wanted = languageOf(interfaceLanguage())
  return (
    tracks.find((track) => track.default) ??
    tracks.find(({ language }) => languageOf(language) === wanted) ??
    [...tracks].sort((a, b) => b.cues.length - a.cues.length)[0]
  )
}

/** Files write `eng` where the page writes `en`. */
function languageOf(code: string): string {
  // The constructor brings codes to their canonical form, so `eng` and `en-GB` both give `en`. It
  // throws on a malformed tag, which is then compared as written.
  try {
    return new Intl.Locale(code).language
  } catch {
    return code
  }
}
