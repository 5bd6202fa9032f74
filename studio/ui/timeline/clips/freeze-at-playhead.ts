import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { PlaybackStore } from '@/document/core/playback-store'
import { canFreezeAt } from '@/editing/clips/freeze-frame'
import { clipsAtPlayhead } from '@/editing/interaction/clip-at-playhead'
import { insertFreezeFrame } from '@/media/frames/freeze-frame'

let isFreezing = false

/** Holds the picture that the playhead stands on. */
export async function freezeAtPlayhead(): Promise<void> {
  if (isFreezing) return
  const frame = PlaybackStore.getState().currentFrame
  const clip = clipsAtPlayhead().find((item) => canFreezeAt(item, frame))
  if (!clip) {
    notices.info(translate('timeline.freezeFrame.noVideo'))
    return
  }
  isFreezing = true
  try {
    if (!(await insertFreezeFrame(clip.id, frame))) notices.error(translate('timeline.freezeFrame.failed'))
  } finally {
    isFreezing = false
  }
}
