/*
 * Shows the stretch in which something other than keys moves a row as a button, and once the user
 * confirms has the clip's motion turned into keyframes. The button carries its frames as data
 * attributes and sets no place itself; the dopesheet layout reads them and writes left and width,
 * at least 3 px wide. What is baked is planned for the clip, not for the one property whose band
 * was pressed.
 */
import { useState } from 'react'
import { planMotionBake } from '@/animation/drivers/motion-bakes'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { bakeMotionToKeyframes } from '@/editing/keys/bakes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import type { ProceduralBand } from './procedural-bands'

/** Where something else than keys moves a row; a double click turns it into keys. */
export function MotionBand({ item, band }: { item: TimelineItem; band: ProceduralBand }) {
  const translate = useTranslate()
  const [isAsking, setAsking] = useState(false)
  const { property, kind, fromFrame, toFrame } = band
  const title = translate(`timeline.keyframeEditor.band.${kind}`)
  return (
    <>
      <button
        type="button"
        className="quobrix-procedural-band"
        data-testid={`procedural-band-${property}`}
        data-dopesheet-from-frame={fromFrame}
        data-dopesheet-to-frame={toFrame}
        data-dopesheet-min-width={3}
        aria-label={title}
        data-tooltip={title}
        onDoubleClick={() => setAsking(true)}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('editor.motionGenerator.bakeConfirmTitle')}
        description={translate('editor.motionGenerator.bakeConfirmDescription')}
        action={translate('editor.motionGenerator.bakeConfirmAction')}
        isDestructive={false}
        onConfirm={() => bakeMotion(item.id)}
        onOpenChange={setAsking}
      />
    </>
  )
}

function bakeMotion(itemId: string): void {
  // The plan is made in a callback that reads the stores when it runs, so it uses the clip and
  // keys of that moment and not those of the last drawing. A clip that is gone by then gives an
  // empty list of items.
  void bakeMotionToKeyframes(() => {
    const item = ItemsStore.getState().itemById.get(itemId)
    const { width, height, fps } = openTimelineCanvas()
    return planMotionBake({
      items: item ? [item] : [],
      keyframesByItemId: KeyframesStore.getState().keyframesByItemId,
      fps,
      frameWidth: width,
      frameHeight: height,
    })
  })
}
