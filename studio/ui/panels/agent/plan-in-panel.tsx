import { PlanStore } from '@/document/core/plan-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { openPlanner } from '@/ui/shell/home/planner-stage'
import { PlanView } from '../planner/plan-view'
import { useConversation } from './conversation-context'
import { beginDraft } from './draft'

/** The plan in place of the conversation, until the person closes it or asks for a change. */
export default function PlanInPanel({ onClose }: { onClose(): void }) {
  const translate = useTranslate()
  const { store, projectId, focusRequest } = useConversation()
  const askForChange = (words: string) => {
    beginDraft(store, words)
    onClose()
    focusRequest()
  }
  /** A scene that is built shows in the viewer, any other in the planner. */
  const showScene = (sceneId: string) => {
    const scene = PlanStore.getState().plan?.scenes.find(({ id }) => id === sceneId)
    const frame = scene?.build?.previewFrame
    if (frame === undefined) openPlanner(projectId)
    else PlaybackStore.getState().setCurrentFrame(frame)
  }
  return (
    <PlanView
      projectId={projectId}
      onChange={askForChange}
      onChooseScene={showScene}
      footer={
        <>
          <Button variant="secondary" size="sm" onClick={() => openPlanner(projectId)}>
            {translate('planner.back')}
          </Button>
          <Button variant="ghost" size="icon-sm" aria-label={translate('common.close')} onClick={onClose}>
            <CloseIcon />
          </Button>
        </>
      }
    />
  )
}
