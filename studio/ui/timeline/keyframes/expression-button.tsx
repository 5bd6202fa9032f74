/*
 * Shows a button for a property that has a stored expression, with its state as on, off or
 * problem. An enabled expression is checked once the engine is ready, and the error, if any,
 * becomes the tooltip.
 */
import { SquareFunction } from 'lucide'
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { checkPropertyExpression } from './expression-check'
import { restingFrame } from './resting-playhead'
import { useExpressionEngine } from './use-expression-engine'

const ExpressionIcon = createIcon(SquareFunction, 'ExpressionIcon')

interface ExpressionEditButtonProps {
  itemId: string
  property: string
  onOpen(): void
}

/** Tells that a script drives the property, and whether it works. */
export function ExpressionEditButton({ itemId, property, onOpen }: ExpressionEditButtonProps) {
  const translate = useTranslate()
  // Undefined if the item has no keyframe entry, no expressions or none for this property.
  const stored = useStore(KeyframesStore, (state) =>
    state.keyframesByItemId.get(itemId)?.expressions?.find((entry) => entry.targetProperty === property),
  )
  const isReady = useExpressionEngine(stored?.enabled ?? false)
  // The frame is read at the time of the check and is no dependency, so moving the playhead does
  // not by itself cause another check.
  const problem = useMemo(
    () =>
      stored && isReady
        ? checkPropertyExpression({ itemId, property, source: stored.source, frame: restingFrame() }).error
        : null,
    [stored, isReady, itemId, property],
  )
  // Must come after the hooks, which React needs to run in the same order on each render.
  if (!stored) return null
  const label = translate('timeline.keyframeEditor.expression.edit')
  return (
    <button
      type="button"
      className="quobrix-expression-button"
      data-state={problem ? 'problem' : stored.enabled ? 'on' : 'off'}
      aria-label={label}
      data-tooltip={problem ?? label}
      onClick={onOpen}
    >
      <ExpressionIcon size={12} />
    </button>
  )
}
