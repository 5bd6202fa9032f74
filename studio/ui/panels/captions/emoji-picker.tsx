import { useState } from 'react'
import { Button } from '@/ui/kit/button'
import { Input } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import './emoji-picker.css'
import { EMOJI_GROUPS } from './emoji-list'

interface EmojiPickerProps {
  current: string | undefined
  /** Null takes the emoji away. */
  onPick(emoji: string | null): void
}

const GROUPS = Object.entries(EMOJI_GROUPS).map(([name, list]) => ({
  name,
  entries: list.split('|').map((entry) => {
    const space = entry.indexOf(' ')
    return { emoji: entry.slice(0, space), words: entry.slice(space + 1) }
  }),
}))

export function EmojiPicker({ current, onPick }: EmojiPickerProps) {
  const translate = useTranslate()
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLowerCase()
  const groups = GROUPS.map(({ name, entries }) => ({
    name,
    entries: entries.filter(({ emoji, words }) => words.includes(wanted) || emoji === wanted),
  })).filter(({ name, entries }) => entries.length > 0 && !(wanted && name === 'suggested'))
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
      <Input
        className="quobrix-compact-field"
        type="search"
        aria-label={translate('captionEditor.searchEmoji')}
        placeholder={translate('captionEditor.searchEmoji')}
        value={search}
        autoFocus
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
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
