import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { offerMatchToFirstVideo } from '@/conversation/lock/first-video'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { canMatchFrameRate, changeProjectSettings } from '@/ui/panels/canvas/canvas-edits'
import './media-match-offer.css'

/** The first video of a project may set its size and rate. The person can go on working and answer later. */
export function MediaMatchOffer() {
  const translate = useTranslate()
  const { offer, close } = useStore(ProjectMediaMatchStore, (state) => state)
  const projectId = useStore(CurrentProjectStore, ({ currentProject }) => currentProject?.id)
  const metadata = useStore(CurrentProjectStore, ({ currentProject }) => currentProject?.metadata)
  useEffect(() => (projectId ? offerMatchToFirstVideo(projectId) : undefined), [projectId])
  useEffect(() => close, [close])
  const canMatch = useStore(CompositionsStore, canMatchFrameRate)

  if (!metadata || !offer || offer.projectId !== projectId) return null
  const { fileName: name, width, height, fps } = offer.video
  const isOtherRate = metadata.fps !== fps
  const isOther = isOtherRate || metadata.width !== width || metadata.height !== height
  if (!isOther || (isOtherRate && !canMatch)) return null
  const match = () => {
    changeProjectSettings({ width, height, fps })
    close()
  }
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
