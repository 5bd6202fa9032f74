import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { offerMatchToFirstVideo } from '@/conversation/lock/first-video'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { canChangeFrameRate, changeProjectSettings } from '@/ui/panels/canvas/canvas-edits'
import { EditorLayoutStore } from './layout-store'
import './media-match-offer.css'

/** The first video of a project may set its size and rate. The person can go on working and answer later. */
export function MediaMatchOffer({ projectId }: { projectId: string }) {
  const translate = useTranslate()
  const { offer, close } = useStore(ProjectMediaMatchStore, (state) => state)
  // Elsewhere it would lie over the clips that are graded or animated.
  const isEditing = useStore(EditorLayoutStore, (state) => state.workspace === 'edit')
  const metadata = useStore(CurrentProjectStore, ({ currentProject }) => currentProject?.metadata)
  useEffect(() => offerMatchToFirstVideo(projectId), [projectId])
  useEffect(() => close, [close])

  if (!isEditing || !metadata || offer?.projectId !== projectId) return null
  const { fileName: name, width, height, fps } = offer.video
  if (metadata.width === width && metadata.height === height && metadata.fps === fps) return null
  const match = () => {
    changeProjectSettings({ width, height, ...(canChangeFrameRate() && { fps }) })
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
