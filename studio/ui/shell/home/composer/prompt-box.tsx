/*
 * A controlled textarea that shows a changing idea while it is empty. The text lives with the
 * caller; Tab hands the idea to onValueChange, and the value that comes back is no longer empty,
 * which ends the ideas and their timer.
 */
import { type KeyboardEvent, type RefObject, useEffect, useState } from 'react'
import { useTranslate } from '@/ui/kit/use-translate'
import './prompt-box.css'

const SUGGESTIONS = ['cut', 'vertical', 'teaser', 'explain'] as const
const SUGGESTION_MS = 6_000

interface PromptBoxProps {
  value: string
  onValueChange(value: string): void
  disabled: boolean
  maxLength: number
  textareaRef: RefObject<HTMLTextAreaElement | null>
  submit(): void
}

/** Where the request is written. While it is empty, Tab takes the idea that it shows; Enter sends. */
export function PromptBox(props: PromptBoxProps) {
  const { value, onValueChange, disabled, maxLength, textareaRef, submit } = props
  const translate = useTranslate()
  // Just the empty string counts: a single space already hides the idea and gives Tab its usual
  // move of focus back.
  const suggestion = useSuggestion(value === '' && !disabled)

  const handleKey = (event: KeyboardEvent) => {
    // Shift+Tab is left alone, so the keyboard can still leave the field while an idea shows.
    if (event.key === 'Tab' && !event.shiftKey && suggestion) {
      event.preventDefault()
      onValueChange(suggestion)
    } else if (event.key === 'Enter' && !event.shiftKey) {
      // Shift+Enter does not get here and adds a line break as usual. A plain Enter adds none,
      // even when submit decides not to send.
      event.preventDefault()
      submit()
    }
  }
  return (
    <div className="quobrix-prompt-box">
      <textarea
        dir="auto"
        ref={textareaRef}
        rows={3}
        value={value}
        disabled={disabled}
        maxLength={maxLength}
        placeholder={suggestion ? undefined : translate('composer.placeholder')}
        aria-label={translate('composer.request')}
        aria-placeholder={suggestion}
        aria-keyshortcuts={suggestion && 'Tab'}
        onChange={(event) => onValueChange(event.currentTarget.value)}
        onKeyDown={handleKey}
        onKeyUp={(event) => event.stopPropagation()}
      />
      {suggestion && (
        <p key={suggestion} data-testid="ghost-suggestion" aria-hidden="true">
          {suggestion}
          <kbd>Tab</kbd>
        </p>
      )}
    </div>
  )
}

/** One idea after the other. */
function useSuggestion(isWanted: boolean): string | undefined {
  const translate = useTranslate()
  // Kept while no idea is wanted, so the round goes on where it stopped. After index 3 comes (3 +
  // 1) % 4 = 0.
  const [index, setIndex] = useState(0)
  useEffect(() => {
    if (!isWanted) return
    const timer = setInterval(() => setIndex((last) => (last + 1) % SUGGESTIONS.length), SUGGESTION_MS)
    return () => clearInterval(timer)
  }, [isWanted])
  return isWanted ? translate(`composer.suggestions.${SUGGESTIONS[index]!}`) : undefined
}
