/*
 * Draws the look, sound and flow of a series as a description list that other views can extend
 * with action buttons and further rows. Each of the three parts has its own fallback text for when
 * there is nothing to show, so no row is left blank. Colors and the flow are purely visual, and
 * therefore carry a label that says the same in words.
 */
import type { ReactNode } from 'react'
import { entriesOf } from '@/base/entries-of'
import { translate } from '@/base/translate'
import type { SeriesFlow, SeriesLook, SeriesRecord, SeriesSound } from '@/creation/series/series-record'
import { formatDurationText } from '@/document/values/timecode'
import { useTranslate } from '@/ui/kit/use-translate'
import './series-summary.css'

/**
 * Limits what is drawn, not what is told: the label of the swatches still lists every color, and
 * the tooltip of the fonts every font.
 */
const MAX_SWATCHES = 6
const MAX_FONTS = 2

interface SeriesSummaryProps extends Pick<SeriesRecord, 'look' | 'sound' | 'flow'> {
  /** Controls at the end of the rows. */
  actions?: { look?: ReactNode; sound?: ReactNode }
  /** More rows. */
  children?: ReactNode
}

/** The style of a series at a glance. */
export function SeriesSummary({ look, sound, flow, actions, children }: SeriesSummaryProps) {
  const translate = useTranslate()
  return (
    <dl className="quobrix-series-summary">
      <SeriesSummaryRow label={translate('series.summary.look')} action={actions?.look}>
        <LookFacts look={look} />
      </SeriesSummaryRow>
      <SeriesSummaryRow label={translate('series.summary.sound')} action={actions?.sound}>
        {soundText(sound)}
      </SeriesSummaryRow>
      <SeriesSummaryRow label={translate('series.summary.flow')}>
        <SeriesFlowChart flow={flow} />
      </SeriesSummaryRow>
      {children}
    </dl>
  )
}

/**
 * The wrapping div groups a term with its description, which HTML allows inside a dl. Rows passed
 * in as children should use this component to keep that structure.
 */
export function SeriesSummaryRow(props: { label: string; action?: ReactNode; children: ReactNode }) {
  return (
    <div>
      <dt>{props.label}</dt>
      <dd>{props.children}</dd>
      {props.action}
    </div>
  )
}

function LookFacts({ look: { colors, fonts, captionLook } }: { look: SeriesLook }) {
  const translate = useTranslate()
  if (colors.length === 0 && fonts.length === 0 && !captionLook) return translate('series.summary.noLook')
  const shown = fonts.slice(0, MAX_FONTS).join(', ')
  // With 5 fonts the first 2 are named and 3 are counted. With 2 or fewer the result is not
  // positive, and the names stand alone.
  const more = fonts.length - MAX_FONTS
  return (
    <span className="quobrix-series-look">
      {colors.length > 0 && (
        <span
          className="quobrix-series-swatches"
          role="img"
          aria-label={translate('series.summary.colors', { list: colors.join(', ') })}
        >
          {colors.slice(0, MAX_SWATCHES).map((color) => (
            <span key={color} data-tooltip={color} style={{ background: color }} />
          ))}
        </span>
      )}
      {fonts.length > 0 && (
        <span data-tooltip={fonts.join(', ')}>
          {more > 0 ? translate('series.summary.moreFonts', { fonts: shown, count: more }) : shown}
        </span>
      )}
      {captionLook && <span>{translate('series.summary.captions', { name: captionLook.name })}</span>}
    </span>
  )
}

function soundText({ presenter, voice, music }: SeriesSound): string {
  // An unset part yields an empty array, which flatMap drops, so no stray separator appears
  // between the others.
  const parts = entriesOf({ presenter, voice, music }).flatMap(([kind, value]) =>
    value ? translate(`series.summary.${kind}`, { name: value.name }) : [],
  )
  // With no parts the join gives an empty string, which is falsy and leads to the fallback text.
  return parts.join(' · ') || translate('series.summary.noSound')
}

/** When in the video which material is seen or heard. */
function SeriesFlowChart({ flow: { seconds, lanes } }: { flow: SeriesFlow }) {
  const translate = useTranslate()
  // The check for a length of zero also protects the division below, which would otherwise give
  // widths that are not valid CSS.
  if (lanes.length === 0 || seconds <= 0) return translate('series.summary.noFlow')
  // Turns a time into a share of the whole video. In a video of 60 seconds, a span from 15 to 30
  // gets left 25% and width 25%.
  const share = (time: number) => `${(time / seconds) * 100}%`
  // One phrase per lane with its name and total time, since the bars are a single image to a
  // screen reader.
  const spoken = lanes.map(
    (lane) => `${translate(`series.lanes.${lane.kind}`)} ${formatDurationText(lane.seconds)}`,
  )
  const label = translate('series.summary.flowLabel', {
    length: formatDurationText(seconds),
    lanes: spoken.join(', '),
  })
  return (
    <span className="quobrix-series-flow" role="img" aria-label={label}>
      {lanes.map(({ kind, spans }) => (
        <span key={kind} data-lane={kind}>
          <span>{translate(`series.lanes.${kind}`)}</span>
          <span>
            {spans.map(([start, end]) => (
              <span key={start} style={{ left: share(start), width: share(end - start) }} />
            ))}
          </span>
        </span>
      ))}
    </span>
  )
}
