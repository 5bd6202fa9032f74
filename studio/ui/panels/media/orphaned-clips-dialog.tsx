/*
 * Lists the clips that have lost their media in a dialog, which is open for as long as
 * useOrphanedClips yields any. Replacing is done clip by clip: the button puts the clip into local
 * state, which opens the media picker beside the dialog, and a pick sends that clip's id with the
 * new media id to the library store. Removing takes the ids of all listed clips in one call.
 */
import { useState } from 'react'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaKind } from '@/storage/library/media-types'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { RowBlocks } from '@/ui/kit/row-blocks'
import { useTranslate } from '@/ui/kit/use-translate'
import { MEDIA_KINDS } from './media-kinds'
import { MediaPicker } from './media-picker'
import './orphaned-clips-dialog.css'
import { useOrphanedClips } from './use-orphaned-clips'

const ROW_HEIGHT_PX = 32

/** Clips whose media the library no longer holds: each takes other media, or all of them go. */
export default function OrphanedClipsDialog() {
  // The store is read here without subscribing, since only its actions are taken; the list itself
  // stays current through useOrphanedClips.
  const translate = useTranslate()
  const clips = useOrphanedClips()
  // The clip that waits for other media. Anything but null opens the picker, and a change of the
  // picker's open state sets it back to null. A clip whose type is not among MEDIA_KINDS leaves
  // the picker's type undefined.
  const [replaced, setReplaced] = useState<TimelineItem | null>(null)
  const { closeOrphanedClipsDialog, relinkOrphanedClip, removeOrphanedClips } = MediaLibraryStore.getState()
  return (
    <>
      <Dialog open={clips.length > 0} onOpenChange={(isOpen) => !isOpen && closeOrphanedClipsDialog()}>
        <DialogContent>
          <DialogHeading
            title={translate('media.orphans.title')}
            description={translate('media.orphans.text')}
          />
          <ul className="quobrix-orphaned-clips">
            <RowBlocks rows={clips} rowHeight={ROW_HEIGHT_PX}>
              {(clip) => (
                <li key={clip.id}>
                  <strong data-tooltip="">{clip.label}</strong>
                  <Button variant="secondary" size="xs" onClick={() => setReplaced(clip)}>
                    {translate('media.orphans.replace')}
                  </Button>
                </li>
              )}
            </RowBlocks>
          </ul>
          <DialogFooter>
            <Button variant="danger" onClick={() => removeOrphanedClips(clips.map(({ id }) => id))}>
              {translate('media.orphans.remove', {
                count: clips.length,
              })}
            </Button>
            <Button variant="secondary" onClick={closeOrphanedClipsDialog}>
              {translate('common.close')}
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <MediaPicker
        open={replaced !== null}
        type={MEDIA_KINDS.find((kind): kind is MediaKind => kind === replaced?.type)}
        onOpenChange={() => setReplaced(null)}
        onPick={(mediaId) => replaced && relinkOrphanedClip(replaced.id, mediaId)}
      />
    </>
  )
}
