/*
 * Popovers whose content is drawn in a portal, outside of the element that opens it. Root, trigger
 * and anchor are the library's own; only the content gets a look, distances and a rule for the
 * focus on closing.
 */
import * as Primitive from 'radix-ui/popover'
import { type ComponentProps, useContext } from 'react'
import { classNames } from './class-names'
import './floating.css'
import { leaveFocusElsewhere } from './focus-return'
import './popover.css'
import { PortalClass } from './portal-class'

export const Popover = Primitive.Root
export const PopoverTrigger = Primitive.Trigger
export const PopoverAnchor = Primitive.Anchor

interface PopoverContentProps extends ComponentProps<typeof Primitive.Content> {
  /** To screen readers it is a dialog, which needs a name. */
  'aria-label': string
}

/**
 * The rest comes last, so a caller can replace the distances or the focus rule, while its class is
 * joined to the others.
 */
export function PopoverContent({ className, ...rest }: PopoverContentProps) {
  const portalClass = useContext(PortalClass)
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="popover-content"
        className={classNames('quobrix-floating quobrix-overlay-motion', portalClass, className)}
        sideOffset={4}
        collisionPadding={8}
        onCloseAutoFocus={leaveFocusElsewhere}
        {...rest}
      />
    </Primitive.Portal>
  )
}
