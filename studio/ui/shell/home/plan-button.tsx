import { ListChecks } from 'lucide'
import { useStore } from '@/base/use-store'
import { PlanStore } from '@/document/core/plan-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { openPlanner } from './planner-stage'

const PlanIcon = createIcon(ListChecks, 'PlanIcon')

/** From the editor to the plan of its video; there is no button without one. */
export function PlanButton() {
  const translate = useTranslate()
  const { projectId, plan } = useStore(PlanStore, (state) => state)
  if (!projectId || !plan) return null
  return (
    <Button variant="ghost" size="xs" onClick={() => openPlanner(projectId)}>
      <PlanIcon />
      {translate('planner.planViewLabel')}
    </Button>
  )
}
