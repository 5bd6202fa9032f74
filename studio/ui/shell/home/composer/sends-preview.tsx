/*
 * Shows a finished prompt under a heading that names the agent and the label of the run mode, or
 * under a general heading when no agentName is given. The prompt is shown as it comes.
 */
import type { RunMode } from '@/conversation/records'
import { runModeInfo } from '@/creation/home/blueprints'
import { useTranslate } from '@/ui/kit/use-translate'

interface SendsPreviewProps {
  prompt: string
  agentName?: string
  mode: RunMode
}

/** The very text that the agent gets. */
export function SendsPreview({ prompt, agentName, mode }: SendsPreviewProps) {
  const translate = useTranslate()
  return (
    <section className="quobrix-sends-preview" data-testid="sends-preview">
      <h3>
        {agentName
          ? translate('composer.sendsTo', { agent: agentName, mode: runModeInfo(mode).label })
          : translate('composer.sends')}
      </h3>
      <p data-testid="sends-preview-text">{prompt}</p>
    </section>
  )
}
