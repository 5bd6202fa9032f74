/*
 * Offers to give the project the size and frame rate of its first video. The offer comes from
 * ProjectMediaMatchStore and is drawn only while it belongs to the open project, differs from its
 * settings and can be carried out. Accepting changes the project settings and closes the offer;
 * the close button only closes it.
 */
import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { offerMatchToFirstVideo } from '@/conversation/lock/first-video'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { TimelineItem } from '@/document/records'
import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { canMatchFrameRate, changeProjectSettings } from '@/ui/panels/canvas/canvas-edits'
import './media-match-offer.css'

type VideoFormat = Record<'width' | 'height' | 'fps', number>

/** The first video of a project may set its size and rate. The person can go on working and answer later. */
export function MediaMatchOffer() {
  const translate = useTranslate()
  const { offer, close } = useStore(ProjectMediaMatchStore, (state) => state)
  const projectId = useStore(CurrentProjectStore, ({ currentProject }) => currentProject?.id)
  const metadata = useStore(CurrentProjectStore, ({ currentProject }) => currentProject?.metadata)
  useEffect(() => (projectId ? offerMatchToFirstVideo(projectId) : undefined), [projectId])
  // The effect returns close as its cleanup, so an offer does not outlive this component.
  useEffect(() => close, [close])
  const canMatch = useStore(CompositionsStore, canMatchFrameRate)
  // Without an offer the check stops at null and the items are not searched.
  const isMixed = useStore(ItemsStore, ({ items }) => offer !== null && showsOtherFormat(items, offer.video))

  if (!metadata || !offer || offer.projectId !== projectId || isMixed) return null
  const { fileName: name, width, height, fps } = offer.video
  const isOtherRate = metadata.fps !== fps
  const isOther = isOtherRate || metadata.width !== width || metadata.height !== height
  // With a project at 30 fps, a video at 25 fps and a rate that cannot change, nothing is offered,
  // even if the size differs too: the settings are taken together or not at all.
  if (!isOther || (isOtherRate && !canMatch)) return null
  const match = () => {
    changeProjectSettings({ width, height, fps })
    close()
  }
  // For the text only: 30000/1001 is shown as 29.97, while match passes on the exact rate.
  const rate = Math.round(fps * 100) / 100
  return (
    <div className="quobrix-media-match">
      <p role="status">{translate('editor.mediaMatch.title', { name, width, height, fps: rate })}</p>
      <Button size="sm" onClick={match}>
        {translate('editor.mediaMatch.apply')}
      </Button>
      <Button variant="ghost" size="icon-sm" aria-label={translate('common.close')} onClick={close}>
        <CloseIcon />
      </Button>
    </div>
  )
}

/** A film of several formats has none to follow. */
function showsOtherFormat(items: readonly TimelineItem[], { width, height, fps }: VideoFormat): boolean {
  // Items that are no video, or whose media is not found, do not count as another format. Rates
  // are compared as whole numbers, so 29.97 and 30 pass as the same.
  return items.some(({ type, mediaId }) => {
    const media = type === 'video' && getMediaMetadataById(mediaId)
    if (!media) return false
    return media.width !== width || media.height !== height || Math.round(media.fps) !== Math.round(fps)
  })
}
