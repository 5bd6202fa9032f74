/*
 * Renders a native button whose look is chosen by data attributes, and an icon variant of it that
 * takes its accessible name and tooltip from one label.
 */
import type { ComponentProps } from 'react'
import './button.css'
import type { IconComponent } from './icon'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'default' | 'destructive' | 'danger' | 'outline' | 'secondary' | 'ghost' | 'link'
  size?: 'default' | 'sm' | 'xs' | 'lg' | 'icon' | 'icon-sm' | 'icon-xs'
}

/**
 * Without the `button` type a press inside a form would submit it.
 */
export function Button({ variant = 'default', size = 'default', type = 'button', ...rest }: ButtonProps) {
  return <button data-slot="button" data-variant={variant} data-size={size} type={type} {...rest} />
}

interface IconButtonProps extends ButtonProps {
  label: string
  /** Plain, or as children. */
  icon?: IconComponent
}

/** Shows an icon alone; its name stands in the tooltip. */
export function IconButton({ label, icon: Icon, children, ...rest }: IconButtonProps) {
  // The spread comes last, so a caller can replace the variant, the size or the tooltip.
  return (
    <Button variant="ghost" size="icon-xs" aria-label={label} data-tooltip={label} {...rest}>
      {Icon ? <Icon /> : children}
    </Button>
  )
}
