/*
 * Shows the emoji groups under a search field and hands a pick to the owner through onPick. The
 * picked emoji is not stored here; it comes back as current, which marks the pressed button and
 * brings up the one for removal. Each change of the search filters the full list anew.
 */
import { foldText } from '@/base/names'
import './emoji-picker.css'
import { useState } from 'react'
import { Button } from '@/ui/kit/button'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { emojiGroups } from './emoji-groups'

interface EmojiPickerProps {
  current: string | undefined
  /** Null takes the emoji away. */
  onPick(emoji: string | null): void
}

export function EmojiPicker({ current, onPick }: EmojiPickerProps) {
  const translate = useTranslate()
  const [search, setSearch] = useState('')
  // Built once when the picker mounts, so that typing does not split the lists and name the flags
  // again. The words keep the language of that moment until the picker is mounted anew.
  const [all] = useState(() => emojiGroups(translate))
  const wanted = foldText(search.trim())
  // Search and words both pass through foldText, so they are compared in the same form. Any part
  // of the words is enough, as 'hear' for 'red heart', while an emoji has to equal the whole
  // search. Groups without a hit are left out with their headings.
  const groups = all
    .map(({ name, entries }) => ({
      name,
      entries: entries.filter(({ emoji, words }) => foldText(words).includes(wanted) || emoji === wanted),
    }))
    .filter(({ entries }) => entries.length > 0)
  return (
    <div className="quobrix-emoji-picker">
      <header>
        <h3>{translate('captionEditor.emojiTitle')}</h3>
        {current && (
          <Button variant="ghost" size="xs" onClick={() => onPick(null)}>
            {translate('captionEditor.removeEmoji')}
          </Button>
        )}
      </header>
      <CompactInput
        type="search"
        aria-label={translate('captionEditor.searchEmoji')}
        placeholder={translate('captionEditor.searchEmoji')}
        value={search}
        autoFocus
        onChange={({ target }) => setSearch(target.value)}
      />
      <div>
        {groups.map(({ name, entries }) => (
          <section key={name} aria-label={translate(`captionEditor.emojiGroups.${name}`)}>
            <h4>{translate(`captionEditor.emojiGroups.${name}`)}</h4>
            {entries.map(({ emoji, words }) => (
              <button
                key={emoji}
                type="button"
                aria-label={words}
                aria-pressed={emoji === current}
                onClick={() => onPick(emoji)}
              >
                {emoji}
              </button>
            ))}
          </section>
        ))}
        {groups.length === 0 && <p>{translate('captionEditor.noEmoji')}</p>}
      </div>
    </div>
  )
}
