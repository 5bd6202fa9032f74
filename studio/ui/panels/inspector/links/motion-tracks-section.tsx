/*
 * Lists the motion tracks of a clip and starts or stops the picking of a new one on the preview.
 * The buttons only write to `CanvasEditingStore`; which of them looks pressed is read back from
 * there, so the panel follows when picking ends elsewhere.
 */
import { removeMotionTrack } from '@/animation/follow/track-follow'
import { withoutEllipsis } from '@/base/translate'
import { useStore } from '@/base/use-store'
import type { VideoItem } from '@/document/records'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button, IconButton } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow, PropertySection, RemoveIcon } from '../property-rows'

/**
 * These values go into the editing state as `pick`. They also name the labels, except that `box`
 * takes its label from the key `object`.
 */
const PICKS = ['point', 'box'] as const

/** What is tracked in the picture of a clip. */
export function MotionTracksSection({ item }: { item: VideoItem }) {
  const translate = useTranslate()
  const tracks = item.motionTracks ?? []
  // Is `null` while another clip or another kind of editing is active, so at most one button is
  // pressed. Pressing that one stops the picking, and pressing the other starts editing anew with
  // its own pick.
  const picking = useStore(CanvasEditingStore, ({ editing }) =>
    editing?.kind === 'trackPick' && editing.itemId === item.id ? editing.pick : null,
  )
  const { startEditing, stopEditing } = CanvasEditingStore.getState()
  return (
    <PropertySection title={translate('tracking.title')} defaultOpen={tracks.length > 0}>
      {tracks.map(({ id, label, samples }) => (
        <PropertyRow
          key={id}
          label={label}
          headerAction={
            <IconButton
              label={translate('editor.motionTrack.remove')}
              icon={RemoveIcon}
              onClick={() => removeMotionTrack(id)}
            />
          }
        >
          {translate('editor.motionTrack.frames', { count: samples.length })}
        </PropertyRow>
      ))}
      {PICKS.map((pick) => (
        <PropertyRow
          key={pick}
          label={withoutEllipsis(translate(`tracking.${pick === 'box' ? 'object' : pick}`))}
        >
          <Button
            variant="secondary"
            size="xs"
            aria-pressed={picking === pick}
            onClick={() =>
              picking === pick ? stopEditing() : startEditing({ kind: 'trackPick', itemId: item.id, pick })
            }
          >
            {translate(
              `editor.motionTrack.${picking === pick ? 'drawing' : tracks.length > 0 ? 'redraw' : 'draw'}`,
            )}
          </Button>
        </PropertyRow>
      ))}
    </PropertySection>
  )
}
