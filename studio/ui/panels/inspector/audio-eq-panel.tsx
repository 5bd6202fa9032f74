/*
 * Edits the equaliser of one or more clips, a band at a time, and draws the response curve of the
 * first clip. Stored fields are normalised into full settings for each clip, and the rows compare
 * and show values from that map. Changes run the other way through eqPatch, which builds a patch
 * per clip. The chosen band is state of the panel, and setting names are put together from it and
 * a trait, as in low + GainDb.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { useMemo, useState } from 'react'
import { firstOf, lookUp } from '@/base/known-entries'
import type { TextIn } from '@/base/translate'
import type { ItemPatch } from '@/document/core/item-patch'
import type { AudioEqSettings, TimelineItem } from '@/document/records'
import {
  AUDIO_EQ_FILTER_TYPES,
  AUDIO_EQ_LIMITS,
  AUDIO_EQ_SLOPES,
  audioEqResponseDb,
  isAudioEqAudible,
  normalizeAudioEq,
  readItemAudioEqLegacy,
} from '@/document/values/audio-eq'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import './audio-eq-panel.css'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { idsOf } from './clip-ids'
import { mixedPropertyValue } from './mixed-value'
import { PlainNumberRow } from './plain-number-row'
import { commitPatch } from './property-edits'
import { PropertySection } from './property-rows'

/** From the lowest to the highest; the end bands can cut instead of lifting. */
const BANDS = ['band1', 'low', 'lowMid', 'highMid', 'high', 'band6'] as const
type Band = (typeof BANDS)[number]
/**
 * The main switch is left out because the panel reads and writes it directly as audioEqEnabled.
 */
type EqField = Exclude<keyof AudioEqSettings, 'enabled'>

/**
 * The first and last band each have one extra filter type and a frequency range of their own.
 */
const END_BANDS = {
  band1: { cut: 'high-pass', hz: AUDIO_EQ_LIMITS.band1FrequencyHz },
  band6: { cut: 'low-pass', hz: AUDIO_EQ_LIMITS.band6FrequencyHz },
} as const
/**
 * Joined to a band's name these give its setting names: band1 + FrequencyHz is band1FrequencyHz.
 */
const TRAITS = ['Enabled', 'Type', 'FrequencyHz', 'GainDb', 'Q', 'SlopeDbPerOct'] as const

/** That of most clips. */
const FLAT = normalizeAudioEq({})

/** What the curve spans. */
const CURVE = { lowestHz: 20, highestHz: 20_000, reachDb: 24, steps: 96, sampleRate: 48_000 }

/** The equaliser of clips: its curve, and the settings of one band at a time. */
export function AudioEqPanel({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  const [band, setBand] = useState<Band>('low')
  // Worked out once on mounting, so edits made later don't alter what the section takes as its
  // default.
  const [isHeard] = useState(() => items.some((item) => isAudioEqAudible(settingsOf(item))))
  return (
    <PropertySection title={translate('editor.audioEq.title')} defaultOpen={isHeard}>
      <EqRows items={items} band={band} setBand={setBand} />
    </PropertySection>
  )
}

interface EqRowsProps {
  items: readonly TimelineItem[]
  band: Band
  setBand(band: Band): void
}

function EqRows({ items, band, setBand }: EqRowsProps) {
  const translate = useTranslate()
  const text = (name: TextIn<'editor.audioEq'>) => translate(`editor.audioEq.${name}`)
  const itemIds = idsOf(items)
  // Keyed by the clip object, not its id, so lookups need the very objects that items holds.
  const settings = useMemo(() => new Map(items.map((item) => [item, settingsOf(item)])), [items])
  const shared = <Field extends EqField>(field: Field) =>
    mixedPropertyValue(items, (item) => settings.get(item)?.[field], lookUp(settings, firstOf(items))[field])
  // Each clip gets its own patch, since an end band is filled up from that clip's settings.
  const commit = (field: EqField, value: unknown) =>
    commitPatch(itemIds, (item) => eqPatch(item, field, value))
  const number = (
    field: EqField,
    label: string,
    limits: readonly [number, number],
    unit: string,
    step = 0.1,
  ) => (
    <PlainNumberRow
      items={items}
      label={label}
      min={limits[0]}
      max={limits[1]}
      unit={unit}
      step={step}
      read={(item) => settings.get(item)?.[field] as number}
      patchOf={(item, value) => eqPatch(item, field, value)}
    />
  )
  const end = band === 'band1' || band === 'band6' ? END_BANDS[band] : undefined
  const type = shared(`${band}Type`)
  // A cut is shaped by its slope, so that row takes the place of gain and Q. A notch keeps Q but
  // shows no gain.
  const isCut = type === end?.cut
  // For band1 the list begins with high-pass, for band6 with low-pass; the inner bands offer just
  // the common types.
  const types = [...(end ? [end.cut] : []), ...AUDIO_EQ_FILTER_TYPES]
  return (
    <>
      <SwitchRow
        label={text('enabled')}
        checked={mixedPropertyValue(items, ({ audioEqEnabled }) => audioEqEnabled, true)}
        onChange={(on) => commitPatch(itemIds, () => ({ audioEqEnabled: on }))}
      />
      <ResponseCurve settings={lookUp(settings, firstOf(items))} label={text('curve')} />
      <Segmented<Band>
        label={text('band')}
        value={band}
        options={BANDS.map((value, at) => [value, at + 1, text(`bands.${value}`)])}
        onChange={setBand}
      />
      <SwitchRow
        label={text(`bands.${band}`)}
        checked={shared(`${band}Enabled`)}
        onChange={(on) => commit(`${band}Enabled`, on)}
      />
      <ChoiceRow<string>
        label={text('type')}
        value={type}
        options={types.map((value) => [value, text(`types.${value}`)])}
        onChange={(next) => commit(`${band}Type`, next)}
      />
      {number(`${band}FrequencyHz`, text('frequency'), end?.hz ?? AUDIO_EQ_LIMITS.bandFrequencyHz, 'Hz', 1)}
      {isCut ? (
        <ChoiceRow<string>
          label={text('slope')}
          value={String(shared(band === 'band1' ? 'band1SlopeDbPerOct' : 'band6SlopeDbPerOct'))}
          options={AUDIO_EQ_SLOPES.map((slope) => [String(slope), `${slope} dB/oct`])}
          onChange={(slope) => commit(`${band}SlopeDbPerOct` as EqField, Number(slope))}
        />
      ) : (
        <>
          {type !== 'notch' && number(`${band}GainDb`, text('gain'), AUDIO_EQ_LIMITS.gainDb, 'dB')}
          {number(`${band}Q`, text('q'), AUDIO_EQ_LIMITS.q, '', 0.05)}
        </>
      )}
      {number('midGainDb', text('mid'), AUDIO_EQ_LIMITS.gainDb, 'dB')}
      {number('outputGainDb', text('output'), AUDIO_EQ_LIMITS.gainDb, 'dB')}
    </>
  )
}

function ResponseCurve({ settings, label }: { settings: AudioEqSettings; label: string }) {
  const { lowestHz, highestHz, reachDb, steps, sampleRate } = CURVE
  const points = Array.from({ length: steps + 1 }, (_, step) => {
    // Equal steps are equal ratios, which makes the axis logarithmic: step 48 of 96 is 20 * 1000
    // ** 0.5, about 632 Hz.
    const hz = lowestHz * (highestHz / lowestHz) ** (step / steps)
    // Held within the drawn range, so a stronger lift or cut runs flat along the edge.
    const db = Math.max(-reachDb, Math.min(reachDb, audioEqResponseDb(settings, hz, sampleRate)))
    // SVG counts downwards, so 0 dB lies at 24, on the middle line, +6 dB at 18 and +24 dB at 0.
    return `${step},${(reachDb - db).toFixed(2)}`
  })
  return (
    <svg
      className="quobrix-eq-curve"
      viewBox={`0 0 ${steps} ${2 * reachDb}`}
      preserveAspectRatio="none"
      role="img"
      aria-label={label}
    >
      <path d={`M0 ${reachDb}H${steps}`} />
      <polyline points={points.join(' ')} />
    </svg>
  )
}

/**
 * Clips with no stored equaliser fields share the one FLAT object and skip the normalising.
 */
function settingsOf(item: TimelineItem): AudioEqSettings {
  const stored = readItemAudioEqLegacy(item)
  return Object.keys(stored).length > 0 ? normalizeAudioEq(stored) : FLAT
}

/** An end band is written whole: one of its fields alone would hide the cut of an older clip. */
function eqPatch(item: TimelineItem, field: EqField, value: unknown): ItemPatch {
  // For lowGainDb nothing matches, and the patch has a single key. For band1Q the match is band1,
  // so all six of its traits are written, with the new Q laid over the clip's current settings.
  const end = /^band[16]/.exec(field)?.[0]
  if (!end) return { [`audioEq${capitalized(field)}`]: value }
  const settings: Record<string, unknown> = { ...settingsOf(item), [field]: value }
  return Object.fromEntries(
    TRAITS.map((trait) => [`audioEq${capitalized(end + trait)}`, settings[end + trait]]),
  )
}
