import * as Primitive from 'radix-ui/select'
import { type ComponentProps, type ReactNode, useContext, useDeferredValue, useState } from 'react'
import { classNames } from './class-names'
import './field.css'
import './floating.css'
import { markAsPartOfPage } from '@/base/floating-landmark'
import { useFocusReturn } from './focus-return'
import { CheckIcon, ChevronDownIcon } from './icons'
import { LongChoice } from './long-choice'
import './menu.css'
import { PortalClass } from './portal-class'
import './select.css'

export const Select = Primitive.Root
export const SelectGroup = Primitive.Group

interface SelectTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
  placeholder?: string
}

/** Shows the chosen item; a text that is cut off stands whole in the tooltip. */
export function SelectTrigger({ className, placeholder, children, ...rest }: SelectTriggerProps) {
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      className={classNames('quobrix-field', className)}
      {...rest}
    >
      <span data-slot="select-value" data-tooltip="">
        <Primitive.Value placeholder={placeholder}>{children}</Primitive.Value>
      </span>
      <ChevronDownIcon size={14} />
    </Primitive.Trigger>
  )
}

/** The trigger of the editor. */
export function CompactSelectTrigger({ className, ...rest }: SelectTriggerProps) {
  return <SelectTrigger className={classNames('quobrix-compact-field', className)} {...rest} />
}

export function SelectContent({ className, children, ...rest }: ComponentProps<typeof Primitive.Content>) {
  const portalClass = useContext(PortalClass)
  const focusReturn = useFocusReturn()
  return (
    <Primitive.Portal>
      <Primitive.Content
        ref={markAsPartOfPage}
        data-slot="select-content"
        className={classNames('quobrix-floating quobrix-overlay-motion', portalClass, className)}
        position="popper"
        sideOffset={4}
        collisionPadding={8}
        {...focusReturn}
        {...rest}
      >
        <Primitive.Viewport>{children}</Primitive.Viewport>
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function SelectItem({ className, children, ...rest }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item data-slot="select-item" className={classNames('quobrix-menu-row', className)} {...rest}>
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <span className="quobrix-menu-mark" data-place="end">
        <Primitive.ItemIndicator>
          <CheckIcon size={14} strokeWidth={2.25} />
        </Primitive.ItemIndicator>
      </span>
    </Primitive.Item>
  )
}

export function SelectLabel({ className, ...rest }: ComponentProps<typeof Primitive.Label>) {
  return <Primitive.Label className={classNames('quobrix-menu-label', className)} {...rest} />
}

/**
 * The rows look alike in both places; the name goes with the editor's trigger.
 * @alias
 */
export const CompactSelectItem = SelectItem

interface ChoiceProps<Value extends string> extends Omit<SelectTriggerProps, 'value' | 'onChange'> {
  /** Empty while none of them is chosen. */
  value: Value | ''
  options: readonly (readonly [value: Value, name: ReactNode])[]
  onChange(value: Value): void
}

/** Of more options only those near the view are made. */
const MOST_ITEMS = 200

/** A select with a plain list; what it takes beside that goes to its trigger. */
export function Choice<Value extends string>(props: ChoiceProps<Value>) {
  const { value, options, disabled, onChange, ...trigger } = props
  /** Until then its list is not made. */
  const [isReached, setReached] = useState(false)
  const reach = () => setReached(true)
  const name = options.find(([option]) => option === value)?.[1]
  if (options.length > MOST_ITEMS) {
    return (
      <LongChoice
        className={trigger.className}
        label={trigger['aria-label'] ?? ''}
        value={value}
        name={name ?? trigger.placeholder}
        isEmpty={name === undefined}
        disabled={disabled}
        readOptions={() => options}
        onChange={(next) => onChange(next as Value)}
      />
    )
  }
  return (
    <Select
      value={value}
      disabled={disabled}
      onOpenChange={reach}
      onValueChange={(next) => next && onChange(next as Value)}
    >
      <SelectTrigger {...trigger} onFocus={reach}>
        {name}
      </SelectTrigger>
      <SelectContent>{isReached && <Options value={value} options={options} />}</SelectContent>
    </Select>
  )
}

/** As many as are seen when the list opens; the others come a moment later. */
const FIRST_ITEMS = 30

function Options({ value, options }: Pick<ChoiceProps<string>, 'value' | 'options'>) {
  const chosenAt = options.findIndex(([option]) => option === value)
  const shown = useDeferredValue(options, options.slice(0, Math.max(FIRST_ITEMS, chosenAt + 1)))
  return shown.map(([option, name]) => (
    <SelectItem key={option} value={option}>
      {name}
    </SelectItem>
  ))
}

/** The one of the editor. */
export function CompactChoice<Value extends string>({ className, ...rest }: ChoiceProps<Value>) {
  return <Choice className={classNames('quobrix-compact-field', className)} {...rest} />
}
