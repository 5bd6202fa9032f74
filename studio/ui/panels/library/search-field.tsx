/*
 * Draws a search input with an icon and, once there is text, a button that clears it. The text
 * belongs to the parent: typing and clearing both only call onChange, and the field changes when a
 * new value comes back.
 */
import { Search } from 'lucide'
import type { Ref } from 'react'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import './search-field.css'

const SearchIcon = createIcon(Search, 'SearchIcon')

interface SearchFieldProps {
  value: string
  onChange(value: string): void
  /** What is searched, where that is not the library. */
  label?: string
  /**
   * Goes to the input itself, so a parent can focus it.
   */
  ref?: Ref<HTMLInputElement>
}

export function SearchField({ value, onChange, label: given, ref }: SearchFieldProps) {
  const translate = useTranslate()
  // One text serves as both placeholder and accessible name, as the field has no visible label.
  const label = given ?? translate('library.search')
  return (
    <div className="quobrix-library-search">
      <SearchIcon size={14} />
      <CompactInput
        ref={ref}
        type="search"
        name="library-search"
        autoComplete="off"
        aria-label={label}
        placeholder={label}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {value && (
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('editor.animatePresets.clearSearch')}
          onClick={() => onChange('')}
        >
          <CloseIcon />
        </Button>
      )}
    </div>
  )
}
