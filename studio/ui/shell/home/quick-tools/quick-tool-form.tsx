import { LoaderCircle } from 'lucide'
import type { FormEvent, ReactNode } from 'react'
import type { QuickTool } from '@/creation/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './quick-tool-form.css'

const RunningIcon = createIcon(LoaderCircle, 'RunningIcon')

interface QuickToolFormProps {
  tool: QuickTool
  /** What the tool works with. */
  main: ReactNode
  chips?: ReactNode
  /** Where the result goes; the chips then have a row of their own. */
  target?: ReactNode
  action?: ReactNode
  note?: string
  /** Why the last run ended. */
  error?: string | null
  onRun(): void
}

/** The frame of every quick tool. */
export function QuickToolForm(props: QuickToolFormProps) {
  const { tool, main, chips, target, action, note, error, onRun } = props
  const translate = useTranslate()
  const settings = chips && (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex row in every browser.
    <div className="quobrix-quick-settings" role="group" aria-label={translate('quickTools.fields.settings')}>
      {chips}
    </div>
  )
  const run = (event: FormEvent) => {
    event.preventDefault()
    onRun()
  }
  return (
    <form className="quobrix-quick-tool" data-testid="quick-tool-form" data-tool={tool} onSubmit={run}>
      <div className="quobrix-quick-tool-frame">
        {main}
        {target && settings}
        <footer>
          {target ?? settings}
          {action}
        </footer>
      </div>
      {note && (
        <p className="quobrix-quick-tool-note" data-testid="quick-tool-note">
          {note}
        </p>
      )}
      {error && (
        <p className="quobrix-quick-tool-error" role="alert">
          {error}
        </p>
      )}
    </form>
  )
}

/** Submits the form that it stands in. */
export function RunButton(props: { label: string; price?: string; disabled?: boolean; running: boolean }) {
  const { label, price, disabled, running } = props
  const translate = useTranslate()
  return (
    <Button
      type="submit"
      disabled={disabled || running}
      data-tooltip={translate('quickTools.fields.runHint')}
    >
      {running && <RunningIcon className="quobrix-spinning" />}
      {price === undefined ? label : translate('quickTools.priced', { label, price })}
    </Button>
  )
}
