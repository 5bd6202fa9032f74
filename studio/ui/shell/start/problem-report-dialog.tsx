/*
 * Collects what is known about a failed run and posts it to the hosted service as one JSON report.
 * Bare facts about the latest conversation entries, the renderer information and the storage
 * statistics go along with the person's own note. The words of the conversation and the agent's
 * run log are added only while the checkbox is ticked, and they are scrubbed before they enter the
 * report. A successful send closes the dialog; a rejected request leaves it open with the note
 * intact.
 */
import { scrubTelemetryText } from '@quobrix/desktop-bridge/diagnostics'
import { useId, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { hostedApiJson } from '@/base/hosted-api'
import { notices } from '@/base/notices'
import type { ConversationEntry } from '@/conversation/records'
import { currentAccount } from '@/storage/session'
import { getDBStats } from '@/storage/workspace/projects'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { gpuRendererInfo } from './gpu-renderer-info'
import { HAS_ACCOUNT_SERVICE } from './sign-in-client'
import { TelemetryClient } from './telemetry-consent'
import './problem-report-dialog.css'

interface ProblemReportDialogProps {
  /** The run that failed. */
  runId: string
  providerId: string
  /**
   * A function, so the entries are read when the person presses send, not when the dialog is
   * drawn.
   */
  readEntries(): readonly ConversationEntry[]
  onClose(): void
}

/**
 * Counted from the newest: of 75 entries, the last 60 go along and the first 15 are dropped.
 */
const MAX_ENTRIES = 60
/** Characters; the end tells how the run failed. */
const MAX_LOG = 200_000

/** Only where somebody receives them and the person allows error reports. */
export function problemReportsAllowed(): boolean {
  // Reads the consent at the moment of the call; it does not subscribe, so a later change needs
  // another call.
  const { consent } = TelemetryClient.getState()
  return HAS_ACCOUNT_SERVICE && consent.enabled && consent.errors
}

/** The content of an open dialog. What the person and the agent wrote goes along only when they say so. */
export function ProblemReportDialog({ runId, providerId, readEntries, onClose }: ProblemReportDialogProps) {
  const translate = useTranslate()
  const [noteId, choiceId] = [useId(), useId()]
  const [note, setNote] = useState('')
  // Starts unticked, so sharing the words takes a deliberate choice.
  const [withWords, setWithWords] = useState(false)
  const [isSending, setIsSending] = useState(false)

  const send = async () => {
    setIsSending(true)
    const steps = readEntries()
      .slice(-MAX_ENTRIES)
      .map((entry) => ({
        ...stepFacts(entry),
        ...(withWords && { text: scrubTelemetryText(wordsOf(entry)) }),
      }))
    // Without the choice, without a desktop bridge or when reading fails, this is falsy and the
    // report simply has no `runLog` field. A log that cannot be read therefore doesn't stop the
    // report.
    const runLog =
      withWords &&
      (await getDesktopBridge()
        ?.agentRunLog?.(runId)
        .catch(() => null))
    // The note is part of every report, whatever the checkbox says. A log of 250,000 characters
    // loses its first 50,000 before scrubbing.
    const report = {
      runId,
      providerId,
      note: scrubTelemetryText(note),
      steps,
      gpu: gpuRendererInfo(),
      storage: await getDBStats(),
      ...(runLog && { runLog: scrubTelemetryText(runLog.text.slice(-MAX_LOG), MAX_LOG) }),
    }
    const headers = { 'Content-Type': 'application/json' }
    const init = { method: 'POST', headers, body: JSON.stringify(report) }
    try {
      await hostedApiJson('/api/telemetry/problem', init, currentAccount())
      notices.success(translate('privacy.report.sent'))
      onClose()
    } catch {
      notices.error(translate('privacy.report.failed'))
    }
    // Frees the button again, so a failed request can be repeated with the same note and choice.
    setIsSending(false)
  }

  return (
    <DialogContent className="quobrix-problem-report">
      <DialogHeading
        title={translate('privacy.report.title')}
        description={translate('privacy.report.description')}
      />
      <label htmlFor={noteId}>{translate('privacy.report.note')}</label>
      <Textarea id={noteId} value={note} onChange={(event) => setNote(event.currentTarget.value)} />
      <label htmlFor={choiceId}>
        <Checkbox
          id={choiceId}
          checked={withWords}
          onCheckedChange={(isChecked) => setWithWords(isChecked === true)}
        />
        {translate('privacy.report.withMessages')}
      </label>
      <DialogFooter>
        <Button disabled={isSending} onClick={send}>
          {translate('privacy.report.send')}
        </Button>
      </DialogFooter>
    </DialogContent>
  )
}

/** Names no file, text or person. */
function stepFacts(entry: ConversationEntry): object {
  const { kind } = entry
  if (kind === 'message') return { kind, role: entry.role }
  if (kind === 'notice') return { kind }
  if (kind === 'runtime') return { kind, stage: entry.stage, status: entry.status }
  // What is left has a tool and a status; an entry of kind `tool` keeps the tool's name inside
  // `call`, the others hold it directly.
  return { kind, tool: kind === 'tool' ? entry.call.tool : entry.tool, status: entry.status }
}

/**
 * Counterpart of `stepFacts`: everything returned here is free text and must pass through
 * `scrubTelemetryText` before it is sent.
 */
function wordsOf(entry: ConversationEntry): string {
  if (entry.kind === 'message' || entry.kind === 'notice') return entry.text
  return entry.kind === 'runtime' ? entry.message : `${entry.title}: ${entry.summary}`
}
