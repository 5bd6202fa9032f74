import { PlaybackStore } from '@/document/core/playback-store'
import { PreviewCaptureStore } from '@/render/preview/preview-capture-store'

/** Later than that, the picture is not waited for. */
const LONGEST_WAIT_MS = 50

/**
 * The playhead for what is drawn beside the picture. While playing it moves as the picture changes: the browser then
 * composes the page once for both.
 */
export const shownPlayhead = {
  subscribe(listener: () => void): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined
    const tell = () => {
      clearTimeout(timer)
      timer = undefined
      listener()
    }
    const ends = [
      PlaybackStore.subscribe(({ isPlaying }, previous) => {
        if (isPlaying && previous.isPlaying) timer ??= setTimeout(tell, LONGEST_WAIT_MS)
        else tell()
      }),
      PreviewCaptureStore.subscribe(() => timer && tell()),
    ]
    return () => {
      clearTimeout(timer)
      for (const end of ends) end()
    }
  },
}
