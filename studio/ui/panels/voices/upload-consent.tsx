/*
 * Puts a checkbox beside a consent text with a link to the terms, and leaves the ticked state to
 * the caller. Just a strict `true` counts as consent; whatever else the checkbox reports becomes
 * false.
 */
import { useId } from 'react'
import { Checkbox } from '@/ui/kit/checkbox'
import { TaggedText } from './tagged-text'
import './upload-consent.css'

/** The person's word for having the rights to what they upload. */
export function UploadConsent(props: { text: string; checked: boolean; onChange(checked: boolean): void }) {
  const { text, checked, onChange } = props
  const id = useId()
  return (
    <label htmlFor={id} className="quobrix-upload-consent">
      <Checkbox id={id} checked={checked} onCheckedChange={(on) => onChange(on === true)} />
      <span>
        <TaggedText text={text} href="/terms" />
      </span>
    </label>
  )
}
