/*
 * Wraps the Radix dialog parts with the kit's attributes, close button and focus handling. The
 * root behind `Dialog` holds the open state, which triggers, contents and close buttons share
 * through context, so they must stand inside it. `FullScreenDialogContent` passes through
 * `DialogContent` to `Surface`, where the Escape and focus rules sit, so both kinds of dialog
 * follow the same ones.
 */
import * as Primitive from 'radix-ui/dialog'
import { type ComponentProps, type ReactNode, useContext } from 'react'
import { withoutEllipsis } from '@/base/translate'
import { Button } from './button'
import { classNames } from './class-names'
import './dialog.css'
import { useFocusBefore } from './focus-return'
import { CloseIcon } from './icons'
import { PortalClass } from './portal-class'
import { useTranslate } from './use-translate'

export const Dialog = Primitive.Root
export const DialogTrigger = Primitive.Trigger
export const DialogClose = Primitive.Close

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  showCloseButton?: boolean
}

export function DialogContent(props: DialogContentProps) {
  const { showCloseButton = true, className, children, ...rest } = props
  const portalClass = useContext(PortalClass)
  // The portal moves the surface out of its DOM ancestors, but React context still reaches it, so
  // `portalClass` is put on by hand. The cross comes after the children, so a control of theirs is
  // first in tab order.
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="dialog-overlay" />
      <Surface
        data-slot="dialog-content"
        aria-modal="true"
        className={classNames(portalClass, className)}
        {...rest}
      >
        {children}
        {showCloseButton && <CloseButton />}
      </Surface>
    </Primitive.Portal>
  )
}

function Surface({ onCloseAutoFocus, ...rest }: ComponentProps<typeof Primitive.Content>) {
  // Prop order matters: a caller's `onEscapeKeyDown` replaces `keepOpenForNumber`, while a
  // caller's `onCloseAutoFocus` is handed to `useFocusBefore` and cannot displace its result.
  return (
    <Primitive.Content
      onEscapeKeyDown={keepOpenForNumber}
      {...rest}
      onCloseAutoFocus={useFocusBefore(onCloseAutoFocus)}
    />
  )
}

/** The first Escape gives a number that is being typed back. */
function keepOpenForNumber(event: KeyboardEvent): void {
  // Radix closes on Escape unless the event's default is prevented. `closest` also matches the
  // target itself, not just its ancestors.
  if ((event.target as Element).closest('[data-slot="number-field"]')) event.preventDefault()
}

interface FullScreenDialogContentProps extends ComponentProps<typeof Primitive.Content> {
  fullscreen?: boolean
  hideCloseButton?: boolean
}

/** The dialog of the editor: quicker, and over the whole window where asked. */
export function FullScreenDialogContent(props: FullScreenDialogContentProps) {
  const { fullscreen = false, hideCloseButton = false, className, ...rest } = props
  // `false` becomes `undefined` to leave the attribute out; React would otherwise write
  // `data-fullscreen="false"`, which a selector for the bare attribute matches too.
  return (
    <DialogContent
      className={classNames('quobrix-overlay-motion', className)}
      data-fullscreen={fullscreen || undefined}
      showCloseButton={!hideCloseButton}
      {...rest}
    />
  )
}

export function DialogHeader(props: ComponentProps<'div'>) {
  return <div data-slot="dialog-header" {...props} />
}

export function DialogTitle(props: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title data-slot="dialog-title" {...props} />
}

export function DialogDescription(props: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description data-slot="dialog-description" {...props} />
}

interface DialogHeadingProps {
  title: ReactNode
  description?: ReactNode
}

/** The title may be the command that opens the dialog. */
export function DialogHeading({ title, description }: DialogHeadingProps) {
  // A title given as a node passes unchanged. Only `undefined` drops the description; null or an
  // empty string still renders its element.
  return (
    <DialogHeader>
      <DialogTitle>{typeof title === 'string' ? withoutEllipsis(title) : title}</DialogTitle>
      {description !== undefined && <DialogDescription>{description}</DialogDescription>}
    </DialogHeader>
  )
}

export function DialogFooter(props: ComponentProps<'div'>) {
  return <div data-slot="dialog-footer" {...props} />
}

/** Leaves the dialog as its cross does, in words. */
export function DialogCloseButton({ children }: { children: ReactNode }) {
  // `asChild` puts the closing click on the `Button` itself, so no button is nested in another.
  return (
    <DialogClose asChild>
      <Button variant="secondary">{children}</Button>
    </DialogClose>
  )
}

function CloseButton() {
  const translate = useTranslate()
  return (
    <Primitive.Close asChild>
      <Button data-dialog-close="" variant="ghost" size="icon-xs">
        <CloseIcon />
        <span className="quobrix-hidden-text">{translate('common.close')}</span>
      </Button>
    </Primitive.Close>
  )
}
