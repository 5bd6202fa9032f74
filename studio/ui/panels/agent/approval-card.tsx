/*
 * Draws the card of a tool call that waits for approval and hands the answer to the conversation's
 * controller. ApprovalCard builds the model on each render and gives it to the parts that need it.
 * Approving, declining and the standing choices of SwitchControl all pass through one answer
 * function, which adds the credit allowance and then moves the focus to the next message. The tick
 * and the opened details are local state, so they are lost when the card unmounts.
 */
import { Check } from 'lucide'
import { useId, useState } from 'react'
import type { ToolEntry } from '@/conversation/records'
import type { ApproveOptions } from '@/conversation/session/waiting-cards'
import { layersNamedIn } from '@/executor/core/call-ids'
import { Button, IconButton } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { ChevronDownIcon, ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { type ApprovalCardModel, approvalCardModel } from './approval-card-model'
import { useConversation } from './conversation-context'
import { LongText } from './long-text'
import { ShowClipsButton } from './show-clips-button'

const ApproveIcon = createIcon(Check, 'ApproveIcon')

/** Credits that one tick sets aside for the chat. */
const ALLOWANCE = 50

/** A step that waits for the person's yes. */
export function ApprovalCard({ entry }: { entry: ToolEntry }) {
  const translate = useTranslate()
  const { controller, focusRequest } = useConversation()
  // One id lets the title name the article, the other ties the label to its checkbox. useId keeps
  // them distinct when several cards are on the page.
  const [titleId, allowanceId] = [useId(), useId()]
  const [hasAllowance, setHasAllowance] = useState(false)
  const card = approvalCardModel(entry, translate)
  // Both come from the approval itself: a numeric credits value brings up the allowance tick, and
  // managed adds the note at the bottom.
  const { credits, managed } = entry.approval ?? {}

  // The allowance goes along with a yes alone, so declining with the box ticked sends none.
  // Ticking it and then allowing programs sends { allowance: 50, programs: [...] }. The options
  // are spread last and would win over an equal key.
  const answer = (isApproved: boolean, options: ApproveOptions = {}) => {
    controller.approve(entry.call.callId, isApproved, {
      ...(isApproved && hasAllowance && { allowance: ALLOWANCE }),
      ...options,
    })
    focusRequest()
  }
  return (
    <article className="quobrix-agent-card" aria-labelledby={titleId}>
      <header>
        <h3 id={titleId}>{card.title}</h3>
        <small data-destructive={card.isDestructive || undefined} data-tooltip="">
          {card.tag}
        </small>
      </header>
      {card.summary && <LongText title={card.title} text={card.summary} />}
      {card.command !== null && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
        <section tabIndex={0} aria-label={translate('agentPanel.command')}>
          <pre>{card.command}</pre>
        </section>
      )}
      <NamedClips entry={entry} title={card.title} />
      <WhatHappens card={card} />
      {typeof credits === 'number' && (
        <label htmlFor={allowanceId}>
          <Checkbox
            id={allowanceId}
            checked={hasAllowance}
            onCheckedChange={(isChecked) => setHasAllowance(isChecked === true)}
          />
          {translate('agentPanel.allowance', { count: ALLOWANCE })}
        </label>
      )}
      <footer>
        <Button
          size="xs"
          variant={card.isDestructive ? 'destructive' : 'default'}
          onClick={() => answer(true)}
        >
          <ApproveIcon />
          {card.approveLabel}
        </Button>
        <SwitchControl entry={entry} card={card} onApprove={(options) => answer(true, options)} />
        <Button size="xs" variant="ghost" onClick={() => answer(false)}>
          {translate('agentPanel.decline')}
        </Button>
      </footer>
      {managed && <small>{translate('agentPanel.approval.requiredNote')}</small>}
    </article>
  )
}

/** What is asked often tells a number alone. */
function NamedClips({ entry: { call }, title }: { entry: ToolEntry; title: string }) {
  // The initializer runs once, when the card mounts. Later renders keep that first list, even if
  // call.args or the clips change.
  const [clips] = useState(() => layersNamedIn(call.args))
  if (clips.length === 0) return null
  // A clip with an empty label is named by its type.
  const names = clips.map(({ label, type }) => label || type).join(', ')
  return (
    <div className="quobrix-agent-named">
      <span data-tooltip="">{names}</span>
      <ShowClipsButton ids={clips.map(({ id }) => id)} title={title} />
    </div>
  )
}

function WhatHappens({ card: { details, note } }: { card: ApprovalCardModel }) {
  const translate = useTranslate()
  const [isOpen, setIsOpen] = useState(false)
  // Links the button to the region it opens. The region stays in the document while closed, merely
  // hidden, so aria-controls has a target in both states.
  const id = useId()
  // Without this there would be a button that opens an empty region. A command card has no note,
  // so with no details left it shows nothing here.
  if (details.length === 0 && note === null) return null
  return (
    <div className="quobrix-agent-details">
      <Button
        variant="ghost"
        size="xs"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronRightIcon />
        {translate('agentPanel.whatHappens')}
      </Button>
      <div id={id} hidden={!isOpen}>
        {details.length > 0 && (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
          <ul tabIndex={0} aria-label={translate('agentPanel.changeDetails')}>
            {details.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        )}
        {note && <p>{note}</p>}
      </div>
    </div>
  )
}

interface SwitchControlProps {
  entry: ToolEntry
  card: ApprovalCardModel
  onApprove(options: ApproveOptions): void
}

/** Lets this and what comes after it through. */
function SwitchControl({ entry, card, onApprove }: SwitchControlProps) {
  const translate = useTranslate()
  const { approval = {}, approvalKind: kind = 'edit' } = entry
  // An approval marked as required offers no standing choice: the person can only approve this one
  // call or decline it.
  if (approval.required) return null
  // Approves the waiting call and asks for the switch of mode in the same answer, so no second
  // click is needed.
  const switchToAuto = () => onApprove({ switchTo: 'auto-edit' })
  // An agent request can have two standing choices, programs and auto mode, hence a menu. The
  // other kinds have at most one and get a plain button.
  if (kind === 'agent') {
    // A program that deletes is asked for each time.
    const programs = card.isDestructive ? [] : [...card.programs]
    // With neither programs nor auto mode to offer, the menu would open empty. A destructive
    // command therefore gets a menu only if autoCovers is set.
    if (programs.length === 0 && !approval.autoCovers) return null
    return (
      <ButtonMenu
        button={
          <IconButton
            icon={ChevronDownIcon}
            variant="secondary"
            label={translate('agentPanel.approval.standing')}
          />
        }
        align="start"
        className="quobrix-agent-standing"
      >
        {programs.length > 0 && (
          <DropdownMenuItem onSelect={() => onApprove({ programs })}>
            <span>{translate('agentPanel.approval.allowPrograms', { programs: programs.join(', ') })}</span>
            <small>{translate('agentPanel.approval.allowProgramsHint')}</small>
          </DropdownMenuItem>
        )}
        {approval.autoCovers && (
          <DropdownMenuItem onSelect={switchToAuto}>
            <span>{translate('agentPanel.approval.auto')}</span>
            <small>{translate('agentPanel.approval.autoHint')}</small>
          </DropdownMenuItem>
        )}
      </ButtonMenu>
    )
  }
  // Auto mode is offered where the approval says that it would cover such a request.
  if (!approval.autoCovers) return null
  // A nudge raises this button to the default look, the same as a non-destructive approve button.
  return (
    <Button size="xs" variant={approval.nudge ? 'default' : 'secondary'} onClick={switchToAuto}>
      {translate(`agentPanel.approval.${kind === 'edit' ? 'applyAndAuto' : 'approveAndAuto'}`)}
    </Button>
  )
}
