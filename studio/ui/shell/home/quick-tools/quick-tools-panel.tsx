/*
 * Shows the quick tools as cards and, beside them, the form of the chosen one. The chosen tool and
 * the run both live in the panel, so they outlast the form, whose own fields are lost when another
 * tool is chosen. Every form receives the same run, and its `running` flag also disables the
 * cards, which keeps a form in place until its run is over. The music, transcript and narration
 * forms are loaded on demand, together with the editor's texts that they need.
 */
import { QUICK_TOOLS, type QuickTool } from '@/creation/records'
import { withEditorTexts } from '@/locales/runtime'
import type { ProjectSummary } from '@/storage/records'
import { hostedAccount } from '@/storage/session'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { useStoredChoice } from '../stored-choice'
import { BlankForm } from './blank-form'
import { ToolDrawing } from './tool-drawings'
import { type QuickToolRun, useQuickToolRun } from './use-quick-tool-run'
import './quick-tools-panel.css'

/**
 * These calls run while the module loads, above the place where `FormToCome` is written. That
 * works because a function declaration is hoisted; a `const` arrow function there would throw.
 */
const TranscriptForm = lazyPart(
  async () => (await withEditorTexts(import('./transcript-form'))).default,
  FormToCome,
)
const MusicForm = lazyPart(async () => (await withEditorTexts(import('./music-form'))).default, FormToCome)
const NarrationForm = lazyPart(
  async () => (await withEditorTexts(import('./narration-form'))).default,
  FormToCome,
)

interface QuickToolsPanelProps {
  /** The projects that a result can go into. */
  recent: readonly ProjectSummary[]
  /**
   * Changes only the introduction; the tools themselves stay available without an agent.
   */
  agentMissing: boolean
}

/** One job at a time, done without an agent. */
export function QuickToolsPanel({ recent, agentMissing }: QuickToolsPanelProps) {
  const translate = useTranslate()
  const [tool, chooseTool] = useStoredChoice('quobrix:quick-tools:tool', QUICK_TOOLS, 'blank')
  const run = useQuickToolRun()
  // The `key` on `ToolForm` gives each tool a fresh form. Captions and transcribe share one
  // component, as do avatar and voiceover, so without it a script or clip would carry over from
  // one to the other.
  return (
    <div className="quobrix-quick-tools" data-testid="quick-tools">
      <ToolForm key={tool} tool={tool} run={run} recent={recent} />
      <section aria-labelledby="quick-tools-heading">
        <h2 id="quick-tools-heading">{translate('quickTools.heading')}</h2>
        <p data-testid="quick-tools-intro">
          {translate(agentMissing ? 'quickTools.introNoAgent' : 'quickTools.intro')}
        </p>
        <ul aria-label={translate('quickTools.label')}>
          {QUICK_TOOLS.map((id) => (
            <li key={id}>
              <QuickToolCard
                tool={id}
                selected={id === tool}
                disabled={run.running}
                onChoose={() => chooseTool(id)}
              />
            </li>
          ))}
        </ul>
      </section>
    </div>
  )
}

function FormToCome() {
  return <div className="quobrix-quick-tool-coming" />
}

function ToolForm(props: { tool: QuickTool; run: QuickToolRun; recent: readonly ProjectSummary[] }) {
  const { tool, run, recent } = props
  switch (tool) {
    case 'blank':
      return <BlankForm run={run} />
    case 'captions':
    case 'transcribe':
      return <TranscriptForm tool={tool} run={run} />
    case 'music':
      return <MusicForm run={run} recent={recent} />
    // Only 'avatar' and 'voiceover' are left here, which is what `NarrationForm` accepts. A new
    // tool without a case of its own would land here and fail the type check.
    default:
      // Read during render, so the form or the notice reflects the account at the latest render.
      return hostedAccount() ? (
        <NarrationForm tool={tool} run={run} recent={recent} />
      ) : (
        <HostedToolNotice tool={tool} />
      )
  }
}

/** Voices and presenters are the hosted service's; without it there is nothing to fill in. */
function HostedToolNotice({ tool }: { tool: QuickTool }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-quick-tool-frame quobrix-quick-tool-missing" role="status">
      <strong>{translate(`quickTools.tools.${tool}.title`)}</strong>
      {translate('quickTools.needsService')}
    </div>
  )
}

function QuickToolCard(props: { tool: QuickTool; selected: boolean; disabled: boolean; onChoose(): void }) {
  const { tool, selected, disabled, onChoose } = props
  const translate = useTranslate()
  return (
    <button
      type="button"
      className="quobrix-quick-tool-card"
      data-quick-tool={tool}
      aria-pressed={selected}
      disabled={disabled}
      onClick={onChoose}
    >
      <ToolDrawing tool={tool} />
      <strong>{translate(`quickTools.tools.${tool}.title`)}</strong>
      <small>{translate(`quickTools.tools.${tool}.description`)}</small>
    </button>
  )
}
