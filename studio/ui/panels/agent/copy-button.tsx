/*
 * Copies a text when pressed and tells the outcome by icon and status text for two seconds.
 */
import { Check, Copy } from 'lucide'
import { useEffect, useState } from 'react'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './copy-button.css'

const CopyIcon = createIcon(Copy, 'CopyIcon')
const CopiedIcon = createIcon(Check, 'CopiedIcon')

const ANSWER_MS = 2_000

interface CopyButtonProps {
  label: string
  /** Read when the button is pressed. */
  readText(): string
  disabled?: boolean
}

export function CopyButton({ label, readText, disabled }: CopyButtonProps) {
  const translate = useTranslate()
  const [outcome, setOutcome] = useState<{ isCopied: boolean } | null>(null)
  // Each press sets a new object, so the effect runs again and its cleanup stops the older timer.
  // Presses at 0 s and 1.5 s keep the message until about 3.5 s.
  useEffect(() => {
    if (!outcome) return
    const timer = setTimeout(() => setOutcome(null), ANSWER_MS)
    return () => clearTimeout(timer)
  }, [outcome])

  const copy = async () => {
    try {
      // readText is called inside the try, so an error in it is shown as a failed copy, too.
      await navigator.clipboard.writeText(readText())
      setOutcome({ isCopied: true })
    } catch {
      setOutcome({ isCopied: false })
    }
  }
  // Null leaves the status element in place but empty, so that assistive technology notices when
  // text arrives in it.
  const told = outcome && translate(outcome.isCopied ? 'agentPanel.copied' : 'agentPanel.copyFailed')
  return (
    <span className="quobrix-copy">
      <IconButton
        icon={outcome?.isCopied ? CopiedIcon : CopyIcon}
        disabled={disabled}
        label={label}
        onClick={copy}
      />
      <span role="status">{told}</span>
    </span>
  )
}
