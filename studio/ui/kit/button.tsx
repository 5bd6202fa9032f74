import type { ComponentProps } from 'react'
import './button.css'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'default' | 'destructive' | 'danger' | 'outline' | 'secondary' | 'ghost' | 'link'
  size?: 'default' | 'sm' | 'xs' | 'lg' | 'icon' | 'icon-sm' | 'icon-xs'
}

export function Button({ variant = 'default', size = 'default', type = 'button', ...rest }: ButtonProps) {
  return <button data-slot="button" data-variant={variant} data-size={size} type={type} {...rest} />
}
