import { lazy, Suspense, useState } from 'react'
import type { Blueprint } from '@/creation/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { WorkflowShelves } from '@/ui/panels/workflows/workflow-shelves'

const BlueprintsDialog = lazy(() => import('@/ui/panels/workflows/blueprints-dialog'))

/** Before the first message: ways to begin, each a request that the person can still change. */
export function EmptyState({ onChoose }: { onChoose(prompt: string): void }) {
  const translate = useTranslate()
  const [isBrowsing, setIsBrowsing] = useState(false)
  const choose = ({ name, request }: Blueprint) => onChoose(request?.prompt ?? name)
  return (
    <div className="quobrix-agent-empty">
      <h3>{translate('agentPanel.firstRunTitle')}</h3>
      <WorkflowShelves compact onChoose={choose} onBrowse={() => setIsBrowsing(true)} />
      <Suspense>
        {isBrowsing && <BlueprintsDialog onChoose={choose} onClose={() => setIsBrowsing(false)} />}
      </Suspense>
    </div>
  )
}
