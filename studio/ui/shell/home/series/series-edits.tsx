/*
 * Holds the dialogs that edit the name, the rules, the look and the sound of a series. Each keeps
 * a draft in local state, taken from the record when it opens, and hands SeriesEditDialog a
 * function that puts the draft into the record on saving. Nothing is written before that, so
 * cancelling discards the draft. The check of the rules is exported, as the form for a new series
 * needs it too.
 */
import { Plus } from 'lucide'
import { useState } from 'react'
import { useStore } from '@/base/use-store'
import {
  LONGEST_SERIES_NAME,
  LONGEST_SERIES_RULE,
  MAX_SERIES_RULES,
  ruleLines,
  rulesOfText,
  type SeriesRecord,
  type SeriesSound,
  seriesNameEquals,
} from '@/creation/series/series-record'
import { SeriesStore } from '@/creation/series/series-store'
import { captionStyleName } from '@/locales/catalogue-names'
import { captionGalleryRecipes } from '@/text/captions/recipes'
import { Button } from '@/ui/kit/button'
import { ColorField } from '@/ui/kit/color-field'
import { createIcon } from '@/ui/kit/icon'
import { CloseIcon } from '@/ui/kit/icons'
import { Input } from '@/ui/kit/input'
import { Choice } from '@/ui/kit/select'
import { Textarea } from '@/ui/kit/textarea'
import { useTranslate } from '@/ui/kit/use-translate'
import { FormField } from '../form-field'
import { spokenLanguages } from '../spoken-languages'
import { SeriesEditDialog } from './series-edit-dialog'

const AddIcon = createIcon(Plus, 'AddIcon')

/**
 * Limits adding only: with eight colours the add button goes away, while a look that already holds
 * more keeps them.
 */
const MAX_COLORS = 8
const NEW_COLOR = '#ffffff'
/** The value of a choice that is left open. */
const NONE = 'none'
/** A look made by hand has no id. */
const KEPT = 'kept'

interface EditProps {
  series: SeriesRecord
  onClose(): void
}

export function RenameSeriesDialog({ series, onClose }: EditProps) {
  const translate = useTranslate()
  const all = useStore(SeriesStore, (state) => state.series)
  const [name, setName] = useState(series.name)
  // The series itself is left out, or its own unchanged name would count as taken.
  const isTaken = all.some((other) => other.id !== series.id && seriesNameEquals(other.name, name))
  // The problem has three outcomes: a taken name gives a message, a blank one gives '' and blocks
  // saving without words, and any other gives null and can be saved.
  return (
    <SeriesEditDialog
      series={series}
      title={translate('series.rename.title')}
      description={translate('series.rename.text')}
      problem={isTaken ? translate('series.rename.taken') : name.trim() ? null : ''}
      change={(record) => ({ ...record, name: name.trim() })}
      onClose={onClose}
    >
      <Input
        value={name}
        maxLength={LONGEST_SERIES_NAME}
        aria-label={translate('series.table.name')}
        onChange={(event) => setName(event.currentTarget.value)}
      />
    </SeriesEditDialog>
  )
}

export function SeriesRulesDialog({ series, onClose }: EditProps) {
  const translate = useTranslate()
  // The rules are edited as one text with a line for each, and become rules again only on saving.
  const [text, setText] = useState(() => series.rules.map((rule) => rule.text).join('\n'))
  return (
    <SeriesEditDialog
      series={series}
      title={translate('series.rules.title')}
      description={translate('series.rules.text')}
      problem={rulesProblem(text, translate)}
      change={(record) => ({ ...record, rules: rulesOfText(text, record.rules, Date.now()) })}
      onClose={onClose}
    >
      <Textarea
        autoFocus
        rows={9}
        value={text}
        aria-label={translate('series.rules.title')}
        placeholder={translate('series.rules.placeholder')}
        onChange={(event) => setText(event.currentTarget.value)}
      />
    </SeriesEditDialog>
  )
}

/**
 * Returns null when the rules can be saved, otherwise the message that tells why not. Too many
 * rules are reported before overlong ones, so only one message shows at a time. `count` is the
 * number of lines to take out: with a limit of 10, 12 lines would give 2.
 */
export function rulesProblem(text: string, translate: ReturnType<typeof useTranslate>): string | null {
  const lines = ruleLines(text)
  const surplus = lines.length - MAX_SERIES_RULES
  if (surplus > 0) return translate('series.rules.tooMany', { limit: MAX_SERIES_RULES, count: surplus })
  const isTooLong = lines.some(({ length }) => length > LONGEST_SERIES_RULE)
  return isTooLong ? translate('series.rules.tooLong', { limit: LONGEST_SERIES_RULE }) : null
}

export function SeriesLookDialog({ series, onClose }: EditProps) {
  const translate = useTranslate()
  const { look } = series
  const [colors, setColors] = useState(look.colors)
  const [fonts, setFonts] = useState(look.fonts.join(', '))
  const keptLook = look.captionLook
  // No look gives NONE, a look with an id gives that id, and a look without one gives KEPT, so the
  // select has a value in each case.
  const [captions, setCaptions] = useState(keptLook ? (keptLook.id ?? KEPT) : NONE)
  const recipes = captionGalleryRecipes()

  // Turns the choice back into a look. A recipe is taken over only when its id differs from the
  // stored one; otherwise the stored look is returned untouched, with the name it was saved under.
  // A value that no recipe has, as KEPT is meant to be, keeps the stored look in the same way.
  const captionLook = () => {
    if (captions === NONE) return undefined
    const recipe = recipes.find(({ id }) => id === captions)
    return recipe && recipe.id !== keptLook?.id ? { id: recipe.id, name: recipe.label } : keptLook
  }
  const change = (record: SeriesRecord): SeriesRecord => {
    // Trims the names and drops repeats and blanks: 'A, , A, B' gives A and B. Repeats are matched
    // exactly, so 'a' and 'A' both stay.
    const names = [...new Set(fonts.split(',').map((font) => font.trim()))].filter(Boolean)
    const chosen = captionLook()
    // The look is replaced as a whole, not merged with the old one. For NONE the spread adds
    // nothing, so the `captionLook` key is absent instead of being set to undefined.
    return { ...record, look: { colors, fonts: names, ...(chosen && { captionLook: chosen }) } }
  }
  // False for a look without an id and for one whose recipe the gallery doesn't list. The select
  // then gets an extra option for it, since its current value would otherwise have no entry.
  const isKeptListed = keptLook?.id !== undefined && recipes.some(({ id }) => id === keptLook.id)
  return (
    <SeriesEditDialog
      series={series}
      title={translate('series.look.title')}
      description={translate('series.look.text')}
      problem={null}
      change={change}
      onClose={onClose}
    >
      <fieldset className="quobrix-series-colors">
        <legend>{translate('series.look.colors')}</legend>
        {colors.map((color, index) => {
          // Labels count from 1 while the array counts from 0, so the colour at index 0 is
          // announced as number 1.
          const place = { number: index + 1 }
          // `with` returns a copy. The draft starts out as the record's own array, which must not
          // be changed in place.
          const replace = (next: string) => setColors(colors.with(index, next))
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a colour is its place in the order.
            <span key={index}>
              <ColorField
                color={color}
                label={translate('series.look.color', place)}
                onLiveChange={replace}
                onCommit={replace}
              />
              <Button
                variant="ghost"
                size="icon-xs"
                aria-label={translate('series.look.removeColor', place)}
                onClick={() => setColors(colors.toSpliced(index, 1))}
              >
                <CloseIcon />
              </Button>
            </span>
          )
        })}
        {colors.length < MAX_COLORS && (
          <Button variant="secondary" size="sm" onClick={() => setColors([...colors, NEW_COLOR])}>
            <AddIcon />
            {translate('series.look.addColor')}
          </Button>
        )}
      </fieldset>
      <FormField label={translate('series.look.fonts')}>
        <Input
          value={fonts}
          placeholder={translate('series.look.fontsHint')}
          onChange={(event) => setFonts(event.currentTarget.value)}
        />
      </FormField>
      <FormField label={translate('series.look.captions')}>
        <Choice
          value={captions}
          options={[
            [NONE, translate('series.look.none')],
            ...(keptLook && !isKeptListed ? [[keptLook.id ?? KEPT, keptLook.name] as const] : []),
            ...recipes.map((recipe) => [recipe.id, captionStyleName(recipe)] as const),
          ]}
          onChange={setCaptions}
        />
      </FormField>
    </SeriesEditDialog>
  )
}

export function SeriesSoundDialog({ series, onClose }: EditProps) {
  const translate = useTranslate()
  const [sound, setSound] = useState(series.sound)
  const { language } = sound
  const languages = spokenLanguages()
  const isListed = languages.some(({ code }) => code === language?.code)
  // A stored language that the list doesn't offer is put in front, so it can be shown and kept.
  // One that is listed isn't added a second time.
  const offered = language && !isListed ? [language, ...languages] : languages
  // The language select looks NONE up like a real code. Finding no match sets `language` to
  // undefined, which is how a language is cleared.
  return (
    <SeriesEditDialog
      series={series}
      title={translate('series.sound.title')}
      description={translate('series.sound.text')}
      problem={null}
      change={(record) => ({ ...record, sound })}
      onClose={onClose}
    >
      <dl className="quobrix-series-sounds">
        {(['presenter', 'voice', 'music'] as const).map((part) => (
          <SoundRow key={part} part={part} sound={sound} onChange={setSound} />
        ))}
      </dl>
      <FormField label={translate('series.sound.language')}>
        <Choice
          value={language?.code ?? NONE}
          options={[
            [NONE, translate('series.sound.none')],
            ...offered.map(({ code, name }) => [code, name] as const),
          ]}
          onChange={(code) => setSound({ ...sound, language: offered.find((known) => known.code === code) })}
        />
      </FormField>
    </SeriesEditDialog>
  )
}

/**
 * Shows one part of the sound and lets the user remove it; a new one can't be chosen here.
 * Removing sets the part to undefined in a copy of the draft, so the record keeps it until the
 * dialog is saved.
 */
function SoundRow(props: {
  part: 'presenter' | 'voice' | 'music'
  sound: SeriesSound
  onChange(sound: SeriesSound): void
}) {
  const { part, sound, onChange } = props
  const translate = useTranslate()
  const name = sound[part]?.name
  return (
    <div>
      <dt>{translate(`series.sound.${part}`)}</dt>
      <dd>{name ?? translate('series.sound.none')}</dd>
      {name && (
        <Button variant="ghost" size="xs" onClick={() => onChange({ ...sound, [part]: undefined })}>
          {translate('series.sound.remove')}
        </Button>
      )}
    </div>
  )
}
