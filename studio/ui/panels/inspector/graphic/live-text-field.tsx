/*
 * Sets the label as placeholder and a limit of 2000 letters, unless the props say otherwise.
 */
import type { ComponentProps } from 'react'
import { TextField } from '@/ui/kit/text-field'

const MOST_LETTERS = 2000

/** The words of a scene. */
export function LiveTextField(props: ComponentProps<typeof TextField>) {
  return <TextField placeholder={props.label} maxLength={MOST_LETTERS} {...props} />
}
