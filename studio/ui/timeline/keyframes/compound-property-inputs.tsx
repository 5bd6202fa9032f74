/*
 * Draws a property of two numbers as two number fields, x before y, with an optional button in
 * front that links the axes. It keeps no state: each field works through the props of its axis,
 * and the button reports the opposite of the link state it was given.
 */
import { Link2, Unlink2 } from 'lucide'
import type { ComponentProps } from 'react'
import { createIcon } from '@/ui/kit/icon'
import { NumberField } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import './compound-property-inputs.css'

const LinkedIcon = createIcon(Link2, 'LinkedIcon')
const UnlinkedIcon = createIcon(Unlink2, 'UnlinkedIcon')

/**
 * The label is left out because it is made here from the property and the axis, as in "Scale X".
 */
type AxisField = Omit<ComponentProps<typeof NumberField>, 'label' | 'mark' | 'disabled'>

interface CompoundPropertyInputsProps {
  label: string
  axes: Record<'x' | 'y', AxisField>
  /** Something else drives the property. */
  linked?: boolean
  /** For properties whose axes may keep their proportion. */
  axisLink?: { linked: boolean; onChange(linked: boolean): void }
}

/** A position, a scale or an anchor as one field of two numbers. */
export function CompoundPropertyInputs(props: CompoundPropertyInputsProps) {
  const { label, axes, linked, axisLink } = props
  const translate = useTranslate()
  // Names what a press will do, so linked axes read as the unlink action while aria-pressed tells
  // the present state.
  const linkLabel = translate(`editor.compose.${axisLink?.linked ? 'unlinkAxes' : 'linkAxes'}`, { label })
  return (
    <div
      className="quobrix-compound-inputs"
      data-testid="compound-property-inputs"
      data-linked={linked || undefined}
    >
      {axisLink && (
        <button
          type="button"
          aria-label={linkLabel}
          aria-pressed={axisLink.linked}
          data-tooltip={linkLabel}
          onClick={() => axisLink.onChange(!axisLink.linked)}
        >
          {axisLink.linked ? <LinkedIcon size={12} /> : <UnlinkedIcon size={12} />}
        </button>
      )}
      {(['x', 'y'] as const).map((axis) => (
        <NumberField key={axis} label={`${label} ${axis.toUpperCase()}`} {...axes[axis]} />
      ))}
    </div>
  )
}
