import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { openPlanner } from '@/ui/shell/home/planner-stage'
import { PlanView } from '../planner/plan-view'
import { useConversation } from './conversation-context'

/** The plan in place of the conversation, until the person goes back to it or asks for a change. */
export default function PlanInPanel({ onClose }: { onClose(): void }) {
  const translate = useTranslate()
  const { store, projectId, focusRequest } = useConversation()
  const askForChange = (draft: string) => {
    store.setState({ draft })
    onClose()
    focusRequest()
  }
  return (
    <PlanView
      projectId={projectId}
      onChange={askForChange}
      onChooseScene={() => openPlanner(projectId)}
      footer={
        <Button variant="ghost" size="sm" onClick={onClose}>
          {translate('planner.back')}
        </Button>
      }
    />
  )
}
