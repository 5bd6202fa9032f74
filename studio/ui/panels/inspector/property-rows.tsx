import { ChevronDown, ChevronUp, Eye, EyeOff, Palette, RotateCcw, Trash2 } from 'lucide'
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useDeferredValue,
  useEffect,
  useId,
  useState,
} from 'react'
import type { TextIn } from '@/base/translate'
import { propertyHint } from '@/locales/catalogue-names'
import { type ButtonProps, IconButton } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { NumberField, type NumberFieldProps } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import './property-rows.css'

const EditInColorIcon = createIcon(Palette, 'EditInColorIcon')
export const MoveUpIcon = createIcon(ChevronUp, 'MoveUpIcon')
export const MoveDownIcon = createIcon(ChevronDown, 'MoveDownIcon')
export const ResetIcon = createIcon(RotateCcw, 'ResetIcon')
export const OnIcon = createIcon(Eye, 'OnIcon')
export const OffIcon = createIcon(EyeOff, 'OffIcon')
export const RemoveIcon = createIcon(Trash2, 'RemoveIcon')

interface PropertySectionProps {
  title: string
  defaultOpen?: boolean
  icon?: IconComponent
  /** Opens it, whatever was chosen before. */
  isWanted?: boolean
  /** Buttons at the end of the header, such as the one that adds an entry. */
  headerAction?: ReactNode
  children: ReactNode
}

/** Opens or closes each section on the screen, for a click with Shift. */
const shownSections = new Set<(isOpen: boolean) => void>()
/** What the person chose, by title, holds for the next clip, too. */
const chosenOpen = new Map<string, boolean>()

export function PropertySection(props: PropertySectionProps) {
  const { title, defaultOpen = true, icon: Icon, isWanted = false, headerAction, children } = props
  const [isOpen, setOpen] = useState(() => chosenOpen.get(title) ?? defaultOpen)
  /** The rows come in a moment: those of all sections in one go would hold the page. */
  const hasRows = useDeferredValue(isOpen)
  const bodyId = useId()
  const choose = useCallback(
    (next: boolean) => {
      chosenOpen.set(title, next)
      setOpen(next)
    },
    [title],
  )
  useEffect(() => {
    shownSections.add(choose)
    return () => {
      shownSections.delete(choose)
    }
  }, [choose])
  useEffect(() => {
    if (isWanted) choose(true)
  }, [isWanted, choose])

  const setAll = () => {
    for (const chooseSection of shownSections) chooseSection(!isOpen)
  }
  const click = (event: MouseEvent) => {
    if (event.shiftKey) setAll()
    else choose(!isOpen)
  }
  const pressKey = (event: KeyboardEvent) => {
    if (!event.shiftKey || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    if (!event.repeat) setAll()
  }
  return (
    <section className="quobrix-property-section" data-open={isOpen || undefined} aria-label={title}>
      <header>
        <h3>
          <button
            type="button"
            className="quobrix-property-section-toggle"
            aria-expanded={isOpen}
            aria-controls={isOpen ? bodyId : undefined}
            onClick={click}
            onKeyDown={pressKey}
          >
            {Icon && <Icon />}
            <span>{title}</span>
            <ChevronRightIcon className="quobrix-property-section-chevron" />
          </button>
        </h3>
        {headerAction}
      </header>
      {isOpen && hasRows && <div id={bodyId}>{children}</div>}
    </section>
  )
}

interface PropertyRowProps {
  label: string
  /** Without one, what the catalogue says of the property. */
  tooltip?: string
  /** `stacked` sets the label above the control. */
  layout?: 'inline' | 'stacked'
  /** What the row shows, for its menu: property keys with spaces between. */
  property?: string
  /** Stands in the panel's last column: the key diamond, or small buttons. */
  headerAction?: ReactNode
  children: ReactNode
}

export function PropertyRow(props: PropertyRowProps) {
  const { label, layout = 'inline', property = '', headerAction, children } = props
  const tooltip = props.tooltip ?? propertyHint(property)
  const labelCell = (
    <span className="quobrix-property-label" data-tooltip={tooltip} data-tooltip-side="left">
      {label}
    </span>
  )
  const control = <div className="quobrix-property-control">{children}</div>
  const action = headerAction && <div className="quobrix-property-action">{headerAction}</div>
  return (
    <div className="quobrix-property-row" data-layout={layout} data-property={props.property}>
      {labelCell}
      {layout === 'inline' && control}
      {action}
      {layout === 'stacked' && control}
    </div>
  )
}

/** A row of one number, which bears the row's name. */
export function NumberFieldRow(props: Omit<PropertyRowProps, 'children' | 'layout'> & NumberFieldProps) {
  const { tooltip, property, headerAction, ...field } = props
  return (
    <PropertyRow label={field.label} tooltip={tooltip} property={property} headerAction={headerAction}>
      <NumberField {...field} />
    </PropertyRow>
  )
}

interface EffectRowHeaderProps {
  effectId: string
  enabled: boolean
  /** Every parameter is at its default. */
  isDefault: boolean
  onReset(effectId: string): void
  onToggle(effectId: string): void
  onRemove(effectId: string): void
  /** By −1 up, by 1 down. */
  onMove?(effectId: string, step: -1 | 1): void
  canMoveUp?: boolean
  canMoveDown?: boolean
  onEditInColor?(): void
}

/** What can be done with an effect of the list. */
export function EffectRowHeader(props: EffectRowHeaderProps) {
  const { effectId, enabled, isDefault, onReset, onToggle, onRemove, onMove, onEditInColor } = props
  return (
    <div className="quobrix-effect-actions" data-enabled={enabled || undefined}>
      {onEditInColor && <EffectButton name="editInColor" icon={EditInColorIcon} onClick={onEditInColor} />}
      {onMove && (
        <>
          <EffectButton
            name="moveUp"
            icon={MoveUpIcon}
            disabled={!props.canMoveUp}
            onClick={() => onMove(effectId, -1)}
          />
          <EffectButton
            name="moveDown"
            icon={MoveDownIcon}
            disabled={!props.canMoveDown}
            onClick={() => onMove(effectId, 1)}
          />
        </>
      )}
      <EffectButton
        name="resetToDefaults"
        icon={ResetIcon}
        disabled={isDefault}
        onClick={() => onReset(effectId)}
      />
      <EffectButton
        name={enabled ? 'disableEffect' : 'enableEffect'}
        icon={enabled ? OnIcon : OffIcon}
        onClick={() => onToggle(effectId)}
      />
      <EffectButton name="removeEffect" icon={RemoveIcon} onClick={() => onRemove(effectId)} />
    </div>
  )
}

function EffectButton({
  name,
  ...button
}: ButtonProps & { name: TextIn<'effects.panel'>; icon: IconComponent }) {
  const translate = useTranslate()
  return <IconButton label={translate(`effects.panel.${name}`)} {...button} />
}
