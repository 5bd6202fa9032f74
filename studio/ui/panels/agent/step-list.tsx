/*
 * Lists what the agent did as lines with an icon, a text and marks for the outcome, each followed
 * by what it made. One line can stand for several entries in a row, so the lines are paired again
 * with the entries they cover, from which the attachments and the button for showing clips are
 * drawn. When the work is over, a long list folds under a summary that opens it.
 */
import {
  CircleAlert,
  Cloud,
  FileOutput,
  FolderDown,
  Image,
  Lightbulb,
  MousePointer2,
  Pencil,
  Search,
  Terminal,
} from 'lucide'
import { useState } from 'react'
import { type StepCategory, type StepLine, stepLines } from '@/conversation/panel/step-lines'
import type { ToolEntry } from '@/conversation/records'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditControl } from './edit-control'
import { ShowClipsButton } from './show-clips-button'
import { StepAttachments, stepAttachments } from './step-attachments'
import { summarizeSteps } from './step-summary'
import type { StepEntry } from './turns'
import './step-list.css'

const FailedIcon = createIcon(CircleAlert, 'FailedIcon')
/**
 * The Record type asks for an icon for each category, so a new category without one does not pass
 * the type check.
 */
const CATEGORY_ICONS: Record<StepCategory, IconComponent> = {
  thought: createIcon(Lightbulb, 'ThoughtIcon'),
  read: createIcon(Search, 'ReadIcon'),
  navigate: createIcon(MousePointer2, 'NavigateIcon'),
  edit: createIcon(Pencil, 'EditIcon'),
  service: createIcon(Cloud, 'ServiceIcon'),
  visual: createIcon(Image, 'PictureIcon'),
  delivery: createIcon(FileOutput, 'DeliveryIcon'),
  asset: createIcon(FolderDown, 'AssetIcon'),
  own: createIcon(Terminal, 'ToolIcon'),
}

/** A longer list folds once its work is done. */
const MAX_OPEN_LINES = 4

/** What the agent did between two of its messages. */
export function StepList({ entries, isOver }: { entries: readonly StepEntry[]; isOver: boolean }) {
  const translate = useTranslate()
  const [isOpen, setIsOpen] = useState(false)
  const steps = linesWithEntries(entries)
  // Four lines stay open and five fold, but only once isOver is true; until then the list is shown
  // in full, whatever its length.
  const folds = isOver && steps.length > MAX_OPEN_LINES
  // What a step made stays in sight.
  const shown = folds && !isOpen ? steps.filter(({ covered }) => covered.some(stepAttachments)) : steps
  return (
    <div className="quobrix-agent-steps">
      {folds && (
        <button
          type="button"
          className="quobrix-agent-fold"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <ChevronRightIcon size={14} />
          <span data-tooltip="">
            {summarizeSteps(
              steps.map(({ line }) => line),
              translate,
            )}
          </span>
        </button>
      )}
      {shown.length > 0 && (
        <ul>
          {shown.map(({ line, covered }) => (
            <li key={line.id}>
              <StepRow line={line} tool={covered.findLast((entry) => entry.kind === 'tool')} />
              {covered.map((entry) => (
                <StepAttachments key={entry.id} entry={entry} />
              ))}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/**
 * tool is the last tool entry that the line covers, and the button for showing clips takes its ids
 * from that entry's receipt. Without a receipt the ids are empty, and the button hides itself.
 */
function StepRow({ line, tool }: { line: StepLine; tool: ToolEntry | undefined }) {
  const translate = useTranslate()
  const { text, category, count, failed, reason, undone, status, edit } = line
  // Gives way to FailedIcon when the step failed. That icon carries a label for screen readers,
  // since it stands for the outcome and not just for the category.
  const Icon = CATEGORY_ICONS[category]
  return (
    <div className="quobrix-agent-step" data-status={status} data-failed={failed || undefined}>
      {failed ? (
        <FailedIcon
          size={14}
          role="img"
          aria-hidden={false}
          aria-label={translate('agentPanel.steps.failed')}
        />
      ) : (
        <Icon size={14} />
      )}
      <span data-tooltip="">{text}</span>
      {count > 1 && <small>{`×${count}`}</small>}
      {status === 'denied' && <small>{translate('agentPanel.steps.declined')}</small>}
      {undone && <small>{translate('agentPanel.steps.undone')}</small>}
      {reason && (
        <small className="quobrix-agent-reason" data-tooltip="">
          {reason}
        </small>
      )}
      {tool && <ShowClipsButton ids={tool.receipt?.changedItemIds ?? []} title={text} />}
      {edit && <EditControl entry={edit} title={text} />}
    </div>
  )
}

/** Each line with the entries that it covers. */
function linesWithEntries(entries: readonly StepEntry[]): { line: StepLine; covered: StepEntry[] }[] {
  // Start of the next line's entries. Counts of 1, 3 and 2 cut the entries into 0 to 1, 1 to 4 and
  // 4 to 6, end excluded. This needs stepLines to keep the order of the entries and to count each
  // of them once; otherwise the later lines would get the attachments of other steps.
  let at = 0
  return stepLines(entries).map((line) => {
    const covered = entries.slice(at, at + line.count)
    at += line.count
    return { line, covered }
  })
}
