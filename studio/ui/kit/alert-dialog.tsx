import * as Primitive from 'radix-ui/alert-dialog'
import { type ComponentProps, useContext } from 'react'
import { Button, type ButtonProps } from './button'
import { classNames } from './class-names'
import './dialog.css'
import { useFocusBefore } from './focus-return'
import { PortalClass } from './portal-class'

export const AlertDialog = Primitive.Root

/** Asks before something can't be undone; only an answer closes it. */
export function AlertDialogContent({ className, ...rest }: ComponentProps<typeof Primitive.Content>) {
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

function Surface({ onCloseAutoFocus, ...rest }: ComponentProps<typeof Primitive.Content>) {
  return <Primitive.Content {...rest} onCloseAutoFocus={useFocusBefore(onCloseAutoFocus)} />
}

export function AlertDialogTitle(props: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title data-slot="dialog-title" {...props} />
}

export function AlertDialogDescription(props: ComponentProps<typeof Primitive.Description>) {
  return <Primitive.Description data-slot="dialog-description" {...props} />
}

export function AlertDialogAction(props: ButtonProps) {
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
