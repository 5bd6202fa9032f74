/*
 * Shows the settings in the draft as chips that can be removed one by one. The draft is the only
 * place they are kept: they are parsed from it on each render, and each chip carries the lines
 * that would remain without it. Removing one writes those lines back beside the written words.
 */
import {
  CHIP_KINDS,
  joinDraft,
  parsePromptChips,
  splitDraft,
  writePromptChips,
} from '@/creation/home/prompt-chips'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { chipValueLabel } from '@/ui/shell/home/composer/chip-kinds'
import { useConversation, useConversationState } from './conversation-context'
import './chips.css'

/** What was set on the home screen for a request that has not gone out yet. */
export function SettingChips() {
  const translate = useTranslate()
  const { store } = useConversation()
  const draft = useConversationState((state) => state.draft)
  const { chips, plan } = parsePromptChips(draft)
  const settings = CHIP_KINDS.flatMap((kind) => {
    const name = chipValueLabel(kind, chips)
    // Drops this kind and keeps the rest and the plan: with kinds A and B set, the chip of A
    // carries the lines for B alone.
    const { [kind]: _left, ...others } = chips
    return name ? [{ name, left: writePromptChips('', others, plan) }] : []
  })
  if (plan) settings.push({ name: translate('runMode.plan'), left: writePromptChips('', chips, false) })
  return (
    <ul className="quobrix-agent-chips">
      {settings.map(({ name, left }) => (
        <li key={name}>
          <span data-tooltip="">{name}</span>
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={translate('agentPanel.removePointedTarget', { name })}
            onClick={() => store.setState({ draft: joinDraft(splitDraft(draft).written, left) })}
          >
            <CloseIcon />
          </Button>
        </li>
      ))}
    </ul>
  )
}
