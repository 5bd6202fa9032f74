/*
 * Builds a modal question on Radix's alert dialog, with the app's own buttons and focus handling.
 * `ConfirmDialog` lays out the heading, extra choices and the two answers, and leaves `open` to
 * its owner. Both answers close through Radix, which reports it by `onOpenChange(false)`; a yes
 * runs `onConfirm` first.
 */
import * as Primitive from 'radix-ui/alert-dialog'
import { type ComponentProps, type ReactNode, useContext } from 'react'
import { Button, type ButtonProps } from './button'
import { classNames } from './class-names'
import { DialogFooter, DialogHeader } from './dialog'
import { useFocusBefore } from './focus-return'
import { PortalClass } from './portal-class'
import { useTranslate } from './use-translate'

export const AlertDialog = Primitive.Root

/** Asks before something can't be undone; only an answer closes it. */
export function AlertDialogContent({ className, ...rest }: ComponentProps<typeof Primitive.Content>) {
  // A portal moves the content elsewhere in the DOM but not in the React tree, so the class still
  // arrives by context and is set here by hand.
  const portalClass = useContext(PortalClass)
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="alert-dialog-overlay" />
      <Surface
        data-slot="alert-dialog-content"
        aria-modal="true"
        className={classNames(portalClass, className)}
        {...rest}
      />
    </Primitive.Portal>
  )
}

/**
 * A component of its own below the portal, so the focus hook starts when the surface mounts and
 * not while the dialog is still closed.
 */
function Surface({ onCloseAutoFocus, ...rest }: ComponentProps<typeof Primitive.Content>) {
  // Set after the spread: the caller's handler goes through the hook and can't replace it.
  return <Primitive.Content {...rest} onCloseAutoFocus={useFocusBefore(onCloseAutoFocus)} />
}

export function AlertDialogTitle(props: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title data-slot="dialog-title" {...props} />
}

export function AlertDialogDescription(props: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description data-slot="dialog-description" {...props} />
}

export function AlertDialogAction(props: ButtonProps) {
  // `asChild` merges the closing into `Button`, so there is one button element and not two nested
  // ones.
  return (
    <Primitive.Action asChild>
      <Button {...props} />
    </Primitive.Action>
  )
}

export function AlertDialogCancel(props: ButtonProps) {
  return (
    <Primitive.Cancel asChild>
      <Button variant="secondary" {...props} />
    </Primitive.Cancel>
  )
}

interface ConfirmDialogProps {
  open?: boolean
  title: ReactNode
  description: ReactNode
  /** Says what happens on a yes. */
  action: string
  /** What a no says; else it cancels. */
  refusal?: string
  isDestructive?: boolean
  onConfirm(): void
  /**
   * Called with false after a yes too, so it can't be read as a refusal.
   */
  onOpenChange(open: boolean): void
  onCloseAutoFocus?(event: Event): void
  /** What else can be chosen. */
  children?: ReactNode
}

/** One question with a yes and a no. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  // `open` defaults to true for owners that mount the dialog just while they ask; such an owner
  // has to unmount it in `onOpenChange`.
  const { open = true, isDestructive = true, onOpenChange, onCloseAutoFocus } = props
  const translate = useTranslate()
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent onCloseAutoFocus={onCloseAutoFocus}>
        <DialogHeader>
          <AlertDialogTitle>{props.title}</AlertDialogTitle>
          <AlertDialogDescription>{props.description}</AlertDialogDescription>
        </DialogHeader>
        {props.children}
        <DialogFooter>
          <AlertDialogCancel>{props.refusal ?? translate('common.cancel')}</AlertDialogCancel>
          <AlertDialogAction variant={isDestructive ? 'destructive' : 'default'} onClick={props.onConfirm}>
            {props.action}
          </AlertDialogAction>
        </DialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
