/*
 * Shows the style of a series and where it was read from, with edit buttons for look, sound and
 * rules. The facts themselves are drawn by the shared summary, to which this section adds a row
 * for the rules. Nothing is edited here: a button only reports its part through onEdit, and the
 * owner opens the dialog.
 */
import { Pencil } from 'lucide'
import { episodeOf, type SeriesRecord, type SeriesRule } from '@/creation/series/series-record'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { SeriesSummary, SeriesSummaryRow } from './series-summary'

const EditIcon = createIcon(Pencil, 'EditIcon')

const SHOWN_RULES = 4

interface SeriesStyleSectionProps {
  series: SeriesRecord
  onEdit(part: 'look' | 'sound' | 'rules'): void
}

export function SeriesStyleSection({ series, onEdit }: SeriesStyleSectionProps) {
  const translate = useTranslate()
  const { look, sound, flow, rules, style } = series
  // When the style's project is an episode of the series, the text gives its number; otherwise it
  // speaks of a video in general.
  const source = episodeOf(series, style.projectId)
  const action = (part: 'look' | 'sound' | 'rules', label: string) => (
    <IconButton icon={EditIcon} label={label} onClick={() => onEdit(part)} />
  )
  return (
    <section className="quobrix-series-section" aria-labelledby="series-style">
      <h2 id="series-style">{translate('series.page.style')}</h2>
      <p>
        {source
          ? translate('series.page.readFromEpisode', { number: source.number })
          : translate('series.page.readFromVideo')}
      </p>
      <SeriesSummary
        look={look}
        sound={sound}
        flow={flow}
        actions={{
          look: action('look', translate('series.summary.editLook')),
          sound: action('sound', translate('series.summary.editSound')),
        }}
      >
        <SeriesSummaryRow
          label={translate('series.summary.rules')}
          action={action('rules', translate('series.summary.editRules'))}
        >
          <RulesList rules={rules} />
        </SeriesSummaryRow>
      </SeriesSummary>
    </section>
  )
}

function RulesList({ rules }: { rules: readonly SeriesRule[] }) {
  const translate = useTranslate()
  if (rules.length === 0) return translate('series.rules.none')
  // Rules beyond the shown ones are only counted: 7 rules give 4 rows and a last one for 3 more,
  // while 4 or fewer give zero or a negative number and no last row. The text is the key of a row,
  // so rules of one series need different texts.
  const more = rules.length - SHOWN_RULES
  return (
    <ul className="quobrix-series-rules">
      {rules.slice(0, SHOWN_RULES).map(({ text, episode }) => (
        <li key={text}>
          {text}
          {episode !== undefined && <small> · {translate('series.rules.kept', { number: episode })}</small>}
        </li>
      ))}
      {more > 0 && <li>{translate('series.rules.more', { count: more })}</li>}
    </ul>
  )
}
