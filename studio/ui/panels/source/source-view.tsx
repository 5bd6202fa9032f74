/*
 * Picks the element that can show or play a medium and keeps films and sounds in step with the
 * clock around it. A fault of the file comes before everything else, then the thumbnail for what
 * cannot be shown directly, then the view for its kind once there is a URL. Film and sound share
 * one hook that ties an element to the clock. A sound the browser cannot decode is played from a
 * converted copy, also when it belongs to a film.
 */
import { useEffect, useRef, useState } from 'react'
import { resolvePreviewAudioUrl, startBackgroundAudioConform } from '@/audio/decode/preview-audio'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { usePlaybackClock } from '@/render/preview/player-context'
import { needsCustomAudioDecoder } from '@/storage/library/audio-codecs'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { LottieSourcePreview } from '../media/lottie-source-preview'
import { fileFault } from '../media/media-fault'
import { mediaIconOf } from '../media/media-kinds'
import { useThumbnail } from '../media/use-thumbnail'
import { followClock } from './follow-clock'
import { SourceWaveform } from './source-waveform'
import { useMediaUrl } from './use-media-url'

const log = createLogger('SourceMonitor')

/** A medium as its kind can be seen or heard, at the time of the player around it. */
export function SourceView({ media }: { media: MediaMetadata }) {
  const translate = useTranslate()
  const url = useMediaUrl(media.id)
  const fault = useStore(MediaLibraryStore, (state) => fileFault(state, media.id))
  // Set by the first loading error of a film or picture and not taken back while this view is
  // mounted.
  const [isUnreadable, setUnreadable] = useState(false)
  const fail = () => setUnreadable(true)
  if (fault) return <p role="alert">{translate(fault)}</p>
  const kind = kindOfMimeType(media.mimeType)
  // Scenes and panoramas are no pictures by themselves, and neither is a file that the browser cannot show.
  if (isUnreadable || kind === 'model' || kind === 'environment') return <SourceThumbnail media={media} />
  if (!url) return null
  switch (kind) {
    case 'video':
      return <SourceFilm media={media} url={url} onError={fail} />
    case 'audio':
      return (
        <>
          <SourceWaveform media={media} url={url} />
          <SourceSound media={media} url={url} />
        </>
      )
    case 'lottie':
      return <LottieSourcePreview src={url} />
    default:
      return <img src={url} alt="" draggable={false} onError={fail} />
  }
}

/**
 * The kind's icon stands in for as long as there is no thumbnail.
 */
function SourceThumbnail({ media }: { media: MediaMetadata }) {
  const thumbnail = useThumbnail(media)
  const Icon = mediaIconOf(media.mimeType)
  return thumbnail ? <img src={thumbnail} alt="" draggable={false} /> : <Icon size={32} />
}

interface PlayedFile {
  media: MediaMetadata
  url: string
}

function SourceFilm({ media, url, onError }: PlayedFile & { onError(): void }) {
  const film = useFollowedElement<HTMLVideoElement>(url)
  const isMuted = useStore(PlaybackStore, (state) => state.muted)
  // The film's own track is muted if it needs another decoder, and a separate audio element
  // follows the same clock in its place.
  const isSilent = needsCustomAudioDecoder(media.audioCodec)
  return (
    <>
      <video ref={film} src={url} muted={isMuted || isSilent} playsInline preload="auto" onError={onError} />
      {isSilent && <SourceSound media={media} url={url} />}
    </>
  )
}

function SourceSound({ media, url }: PlayedFile) {
  const playableUrl = usePlayableSound(media, url)
  const sound = useFollowedElement<HTMLAudioElement>(playableUrl)
  const isMuted = useStore(PlaybackStore, (state) => state.muted)
  // No element until a playable URL is known, so a film whose copy is still being made runs
  // without sound.
  if (!playableUrl) return null
  return <audio ref={sound} src={playableUrl} muted={isMuted} preload="auto" />
}

function useFollowedElement<Element extends HTMLMediaElement>(url: string | null) {
  const clock = usePlaybackClock()
  const element = useRef<Element>(null)
  // The URL is a dependency because the audio element appears only together with it, and a ref
  // that fills does not run an effect by itself. The function that followClock returns serves as
  // the cleanup.
  useEffect(() => {
    return url && element.current ? followClock(element.current, clock) : undefined
  }, [clock, url])
  return element
}

/** Some sounds play only as a copy, which is made the first time. */
function usePlayableSound({ id, audioCodec }: MediaMetadata, url: string): string | null {
  const isPlayable = !needsCustomAudioDecoder(audioCodec)
  const [copyUrl, setCopyUrl] = useState<string | null>(null)
  useEffect(() => {
    if (isPlayable) return
    // Making a copy can outlast this view or its medium; a late result is then dropped.
    let isShown = true
    const findCopy = async () => {
      // Looks for a copy, makes one only if there is none, and then looks again, as the URL is
      // taken from the lookup and not from the making.
      const known = await resolvePreviewAudioUrl(id)
      if (!known) await startBackgroundAudioConform(id, url)
      const made = known ?? (await resolvePreviewAudioUrl(id))
      if (isShown) setCopyUrl(made)
    }
    // After a failure the copy's URL stays null, so there is simply no sound.
    findCopy().catch((error) => log.warn(`The sound of ${id} cannot be played`, error))
    return () => {
      isShown = false
    }
  }, [id, url, isPlayable])
  return isPlayable ? url : copyUrl
}
