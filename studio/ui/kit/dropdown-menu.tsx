/*
 * Builds menus from the Radix dropdown parts, with shared classes for surfaces and rows.
 * `DropdownMenu` holds the open state, and its content is drawn through a portal with the class
 * taken from context. `ButtonMenu` leaves opening to Radix and its trigger, whereas `ContextMenu`
 * is controlled by its parent through `at`, hangs the same content on an invisible anchor at that
 * point, and looks after the focus itself.
 */
import * as Primitive from 'radix-ui/dropdown-menu'
import type { ComponentProps, ReactNode } from 'react'
import { useContext, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import type { Point } from '@/base/geometry'
import { classNames } from './class-names'
import './dropdown-menu.css'
import './floating.css'
import { markAsLandmark } from '@/base/floating-landmark'
import { leaveFocusElsewhere, useFocusReturn } from './focus-return'
import { CheckIcon, ChevronRightIcon } from './icons'
import './menu.css'
import { PortalClass } from './portal-class'

export const DropdownMenuTrigger = Primitive.Trigger
export const DropdownMenuRadioGroup = Primitive.RadioGroup
export const DropdownMenuSub = Primitive.Sub

/** The page behind it stays as it is, also for screen readers. */
export function DropdownMenu(props: Omit<ComponentProps<typeof Primitive.Root>, 'modal'>) {
  return <Primitive.Root modal={false} {...props} />
}

/**
 * Shared by menus and submenus, so that both surfaces carry the same classes.
 */
const SURFACE = 'quobrix-floating quobrix-overlay-motion'

export function DropdownMenuContent({ className, ...rest }: ComponentProps<typeof Primitive.Content>) {
  const portalClass = useContext(PortalClass)
  const focusReturn = useFocusReturn()
  // `rest` comes last, so a caller can change the offsets and can replace a handler from
  // `focusReturn`; `ContextMenu` does so with its own `onCloseAutoFocus`. The gap to the trigger
  // is 4 pixels, and Radix keeps the menu 8 pixels from the window's edges where it can.
  return (
    <Primitive.Portal>
      <Primitive.Content
        ref={markAsLandmark}
        data-slot="dropdown-menu-content"
        className={classNames(SURFACE, portalClass, className)}
        sideOffset={4}
        collisionPadding={8}
        {...focusReturn}
        {...rest}
      />
    </Primitive.Portal>
  )
}

interface DropdownMenuItemProps extends ComponentProps<typeof Primitive.Item> {
  variant?: 'default' | 'destructive'
}

export function DropdownMenuItem({ className, variant = 'default', ...rest }: DropdownMenuItemProps) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      data-variant={variant}
      className={classNames('quobrix-menu-row', className)}
      {...rest}
    />
  )
}

export function DropdownMenuCheckboxItem(props: ComponentProps<typeof Primitive.CheckboxItem>) {
  const { className, children, ...rest } = props
  return (
    <Primitive.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      className={classNames('quobrix-menu-row', className)}
      {...rest}
    >
      <MenuMark />
      {children}
    </Primitive.CheckboxItem>
  )
}

export function DropdownMenuRadioItem(props: ComponentProps<typeof Primitive.RadioItem>) {
  const { className, children, ...rest } = props
  return (
    <Primitive.RadioItem
      data-slot="dropdown-menu-radio-item"
      className={classNames('quobrix-menu-row', className)}
      {...rest}
    >
      <MenuMark />
      {children}
    </Primitive.RadioItem>
  )
}

/** The check mark of a chosen row; its place stays free in the others. */
function MenuMark() {
  // `ItemIndicator` takes its state from the checkbox or radio item around it and renders nothing
  // while that is unchecked, so the outer span has to be the one that stays.
  return (
    <span className="quobrix-menu-mark">
      <Primitive.ItemIndicator>
        <CheckIcon size={14} strokeWidth={2.25} />
      </Primitive.ItemIndicator>
    </span>
  )
}

export function DropdownMenuLabel({ className, ...rest }: ComponentProps<typeof Primitive.Label>) {
  return <Primitive.Label className={classNames('quobrix-menu-label', className)} {...rest} />
}

export function DropdownMenuSeparator({ className, ...rest }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={classNames('quobrix-menu-separator', className)} {...rest} />
}

/** The key of a row's command, as `hotkeyDisplayText` writes it. */
export function DropdownMenuShortcut({ className, ...rest }: ComponentProps<'kbd'>) {
  return <kbd className={classNames('quobrix-menu-shortcut', className)} {...rest} />
}

export function DropdownMenuSubTrigger(props: ComponentProps<typeof Primitive.SubTrigger>) {
  const { className, children, ...rest } = props
  return (
    <Primitive.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      className={classNames('quobrix-menu-row', className)}
      {...rest}
    >
      {children}
      <span className="quobrix-menu-shortcut">
        <ChevronRightIcon size={14} />
      </span>
    </Primitive.SubTrigger>
  )
}

export function DropdownMenuSubContent({ className, ...rest }: ComponentProps<typeof Primitive.SubContent>) {
  const portalClass = useContext(PortalClass)
  // A submenu has a portal of its own, so it needs `portalClass` again. The align offset of -4
  // moves it up by 4 pixels when it opens to the side of its row. No `useFocusReturn` here: Radix
  // itself handles the focus between a submenu and its row.
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        ref={markAsLandmark}
        data-slot="dropdown-menu-content"
        className={classNames(SURFACE, portalClass, className)}
        sideOffset={6}
        alignOffset={-4}
        collisionPadding={8}
        {...rest}
      />
    </Primitive.Portal>
  )
}

interface ButtonMenuProps extends ComponentProps<typeof DropdownMenuContent> {
  button: ReactNode
}

/** What a button opens beside itself. */
export function ButtonMenu({ button, ...content }: ButtonMenuProps) {
  // With `asChild` the trigger's props and ref go onto `button`, which must therefore be a single
  // element that accepts them.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{button}</DropdownMenuTrigger>
      <DropdownMenuContent {...content} />
    </DropdownMenu>
  )
}

interface DropdownMenuChoicesProps<Value extends string> {
  value: Value
  options: readonly (readonly [value: Value, name: ReactNode])[]
  onChange(value: Value): void
}

export function DropdownMenuChoices<Value extends string>(props: DropdownMenuChoicesProps<Value>) {
  const { value, options, onChange } = props
  // Radix reports a plain string, but it comes from one of the rows made here, so the cast to
  // `Value` holds. Option values must be distinct, as they serve as keys and decide which row is
  // checked. A `value` that is not among the options leaves the rows unchecked.
  return (
    <DropdownMenuRadioGroup value={value} onValueChange={(next) => onChange(next as Value)}>
      {options.map(([option, name]) => (
        <DropdownMenuRadioItem key={option} value={option}>
          {name}
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  )
}

interface ContextMenuProps {
  /** Where the pointer opened it, in the window; null while it is closed. */
  at: Point | null
  /**
   * Asks the parent to set `at` to null; the menu stays open until it does.
   */
  onClose(): void
  children: ReactNode
}

/** A menu at the pointer, with the rows of any other menu. One serves a whole list or canvas. */
export function ContextMenu({ at, onClose, children }: ContextMenuProps) {
  const focusedBefore = useRef<Element | null>(null)
  const isOpen = at !== null
  // A layout effect runs before the passive effects in which Radix moves the focus into the menu,
  // so this still sees the element focused before. If `at` moves from one point to another,
  // `isOpen` stays true and the first element is kept.
  useLayoutEffect(() => {
    if (isOpen) focusedBefore.current = document.activeElement
  }, [isOpen])
  // Radix places the content against the trigger, here the empty span at `at`. The key remounts
  // the content when the point changes: going from x 120, y 80 to x 300, y 80 turns "120 80" into
  // "300 80", so the place is worked out afresh.
  return (
    <DropdownMenu open={isOpen} onOpenChange={(open) => !open && onClose()}>
      {/* Outside of what holds the list: a place in the window means another one in a scrolled or zoomed box. */}
      {createPortal(
        <Primitive.Trigger asChild>
          <span data-slot="menu-anchor" style={{ left: at?.x, top: at?.y }} aria-hidden="true" />
        </Primitive.Trigger>,
        document.body,
      )}
      <DropdownMenuContent
        key={at && `${at.x} ${at.y}`}
        align="start"
        sideOffset={2}
        onCloseAutoFocus={(event) => {
          // This handler replaces any that `useFocusReturn` supplies, so the check is called here
          // by hand. A prevented default afterwards means that the focus is to be left alone.
          leaveFocusElsewhere(event)
          if (event.defaultPrevented) return
          // Keeps Radix from focusing its trigger, which is just the anchor span and cannot take
          // the focus.
          event.preventDefault()
          // The noted element can be null or, say, an SVG element, hence the test. If it has left
          // the page meanwhile, `focus` does nothing.
          if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus()
        }}
      >
        {children}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
