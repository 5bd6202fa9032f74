/*
 * Gives a component the decoded frames of an animated picture, along with progress and failure.
 * One effect subscribes to the shared cache and takes in the frames published for the media id;
 * the other starts the decoding when the clip is in view. Both write the same two pieces of state,
 * from which the result is put together at each render.
 */
import { useEffect, useRef, useState } from 'react'
import { gifFrameCache } from '@/media/frames/animated-images'
import type { AnimatedImageFrames } from '@/media/records'

export type AnimationFormat = keyof typeof READERS

const READERS = { gif: 'getGifFrames', webp: 'getWebpFrames', png: 'getPngFrames' } as const

interface Extraction {
  isLoading: boolean
  /** Percent. */
  progress: number
  error: string | null
}

const IDLE: Extraction = { isLoading: false, progress: 0, error: null }

/** The frames of an animated picture, decoded once its clip has come into view. */
function useAnimatedImageFrames({
  mediaId,
  blobUrl,
  isVisible,
  enabled = true,
  format = 'gif',
}: {
  mediaId: string
  blobUrl: string | null
  isVisible: boolean
  enabled?: boolean
  format?: AnimationFormat
}) {
  const [known, setKnown] = useState<{ mediaId: string; animation: AnimatedImageFrames } | null>(null)
  const [extraction, setExtraction] = useState(IDLE)
  /** The address whose frames have been asked for: the clip may leave the view meanwhile. */
  const startedUrl = useRef<string | null>(null)
  const isWanted = enabled && blobUrl !== null
  // After a change of mediaId the state still holds the previous picture, which must not be shown
  // for the new one.
  const animation = known?.mediaId === mediaId ? known.animation : null

  // Does not look at visibility, so frames published after the clip has left the view are still
  // taken in.
  useEffect(() => {
    if (!isWanted) return undefined
    return gifFrameCache.subscribe(mediaId, (frames) => {
      setKnown({ mediaId, animation: frames })
      if (frames.isComplete) setExtraction({ isLoading: false, progress: 100, error: null })
    })
  }, [mediaId, isWanted])

  useEffect(() => {
    // Asks once for each address: leaving the view and coming back starts nothing new, and leaving
    // does not cancel.
    if (!isWanted || !isVisible || startedUrl.current === blobUrl) return
    startedUrl.current = blobUrl
    // Compares with the address of this run, so that late answers for an earlier address are
    // dropped.
    const isCurrent = () => startedUrl.current === blobUrl
    setExtraction({ isLoading: true, progress: 0, error: null })
    gifFrameCache[READERS[format]](mediaId, blobUrl, (progress) => {
      // Progress reported after loading has ended is ignored; it would pull the 100 back.
      if (isCurrent()) setExtraction((last) => (last.isLoading ? { ...last, progress } : last))
    }).then(
      (frames) => {
        if (!isCurrent()) return
        setKnown({ mediaId, animation: frames })
        setExtraction({ isLoading: false, progress: 100, error: null })
      },
      (failure: unknown) => {
        if (!isCurrent()) return
        // Lets the same address be asked for again when the effect next runs, as when the clip
        // comes back into view.
        startedUrl.current = null
        const message = failure instanceof Error ? failure.message : ''
        // An aborted read leaves no error, while an empty message or a thrown value that is no
        // Error gets the fixed text.
        const error = message === 'Aborted' ? null : message || 'Failed to extract GIF frames'
        setExtraction((last) => ({ ...last, isLoading: false, error }))
      },
    )
  }, [mediaId, blobUrl, isWanted, isVisible, format])

  return {
    ...extraction,
    frames: animation?.frames ?? null,
    durations: animation?.durations ?? null,
    totalDuration: animation?.totalDuration ?? null,
    isComplete: animation?.isComplete ?? false,
    /** Milliseconds. */
    getFrameAtTime: (time: number): ImageBitmap | null =>
      animation && animation.frames.length > 0 ? gifFrameCache.getFrameAtTime(animation, time).frame : null,
  }
}

/**
 * Under this name too it is a hook, and must be called at the top level of a component or of
 * another hook.
 */
export { useAnimatedImageFrames as extractAnimatedImageFrames }
