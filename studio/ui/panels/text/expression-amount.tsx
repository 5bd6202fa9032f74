/*
 * Edits the script of an expression selector as a local draft and hands it on when the field loses
 * focus. The draft is checked on each render, and the problem found both marks the field and takes
 * the place of the hint below it.
 */
import { useState } from 'react'
import { checkExpression } from '@/animation/drivers/expression-checks'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from '../inspector/property-rows'

const LONGEST = 2048

interface ExpressionAmountProps {
  itemId: string
  amount: string
  onCommit(amount: string): void
}

/** A script that tells how far each unit moves; only a valid one is stored. */
export function ExpressionAmount({ itemId, amount, onCommit }: ExpressionAmountProps) {
  const translate = useTranslate()
  // The prop is read only when the component mounts, so another selector needs its own key to show
  // its own script.
  const [draft, setDraft] = useState(amount)
  const label = translate('textAnimators.expressionSettings.amount')
  const problem = problemOf(itemId, draft, translate)
  // Leaving the field with a faulty draft commits nothing and keeps the draft on show. Keys typed
  // here do not bubble on to React handlers further up.
  return (
    <>
      <PropertyRow label={label} layout="stacked">
        <Textarea
          className="quobrix-compact-field quobrix-text-expression"
          aria-label={label}
          aria-invalid={problem !== null}
          spellCheck={false}
          rows={3}
          value={draft}
          onChange={({ target }) => setDraft(target.value)}
          onKeyDown={(event) => event.stopPropagation()}
          onBlur={() => problem === null && draft !== amount && onCommit(draft)}
        />
      </PropertyRow>
      <p className="quobrix-effects-empty" role={problem === null ? undefined : 'alert'}>
        {problem ?? translate('textAnimators.expressionSettings.hint')}
      </p>
    </>
  )
}

function problemOf(
  itemId: string,
  source: string,
  translate: ReturnType<typeof useTranslate>,
): string | null {
  // The cheap checks come first, so checkExpression gets only a script that is not blank and has
  // at most 2048 characters.
  if (source.trim() === '') return translate('textAnimators.expressionSettings.empty')
  if (source.length > LONGEST) return translate('textAnimators.expressionSettings.tooLong')
  return checkExpression({ itemId, property: 'opacity', source })?.message ?? null
}
