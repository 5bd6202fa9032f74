/*
 * Inserts a still of the picture at the playhead, or tells why it cannot. The playhead is read
 * once, and that frame serves for choosing the clip, looking for linked sound and inserting, so
 * playback going on in between changes nothing. A flag shared by all calls lets one insertion run
 * at a time.
 */
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { canFreezeAt } from '@/editing/clips/freeze-frame'
import { linkedBeside } from '@/editing/clips/linked-beside'
import { tellWithUndo } from '@/editing/cut-notice'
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
  // Asked before the insertion, which changes the clips this looks at.
  const leavesSound = linkedElsewhere(clip.trackId, frame)
  try {
    if (!(await insertFreezeFrame(clip.id, frame))) notices.error(translate('timeline.freezeFrame.failed'))
    else if (leavesSound) tellWithUndo(translate('timeline.freezeFrame.soundStays'))
  } finally {
    isFreezing = false
  }
}

/** Whether clips from the frame on have linked sound on other tracks, which a still does not move. */
function linkedElsewhere(trackId: string, frame: number): boolean {
  const { tracks, itemsByTrackId } = ItemsStore.getState()
  // The end is exclusive: with the playhead on frame 60, a clip from 0 to 60 does not count, one
  // from 0 to 61 does.
  const moving = itemsByTrackId.get(trackId)?.filter((item) => itemEnd(item) > frame) ?? []
  const others = tracks.flatMap(({ id }) => (id === trackId ? [] : id))
  return linkedBeside(moving, others).some((item) => item.type === 'audio' && itemEnd(item) > frame)
}
