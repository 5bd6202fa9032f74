/*
 * Draws the rows for font family, weight and casing. Values come in as props and go out through
 * onChange as a patch that holds just the changed field, so the owner can merge it without
 * overwriting the other two. FontWeightRow is exported as well and can stand on its own with a
 * label of the caller's choice.
 */
import type { CaptionCasing, CaptionWordStyle } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../inspector/choice-rows'
import { useFontChoices } from '../text/font-choices'
import { SegmentedRow } from './look-rows'

/**
 * Shown in this order. Each name is also the last part of a key under editor.inspector.weights, so
 * a new weight needs a text of its own.
 */
const FONT_WEIGHTS = ['normal', 'medium', 'semibold', 'bold'] as const
const CASINGS = [
  ['source', 'Aa'],
  ['upper', 'AA'],
  ['lower', 'aa'],
] as const

interface FontRowsProps {
  /**
   * An unset family or weight is displayed as Instrument Sans or normal, but that default is not
   * written back until the user makes a choice.
   */
  style: Pick<CaptionWordStyle, 'fontFamily' | 'fontWeight'>
  casing: CaptionCasing | undefined
  /** One of them at a time. */
  onChange(change: Pick<CaptionWordStyle, 'fontFamily' | 'fontWeight' | 'casing'>): void
}

/** The letters of captions, a line or a word. */
export function FontRows({ style, casing = 'source', onChange }: FontRowsProps) {
  const translate = useTranslate()
  const fonts = useFontChoices()
  return (
    <>
      <ChoiceRow
        label={translate('captionEditor.fontFamily')}
        value={style.fontFamily ?? 'Instrument Sans'}
        options={fonts}
        onChange={(fontFamily) => onChange({ fontFamily })}
      />
      <FontWeightRow
        label={translate('captionEditor.fontWeight')}
        value={style.fontWeight}
        onChange={(fontWeight) => onChange({ fontWeight })}
      />
      <SegmentedRow
        label={translate('captionEditor.textCase')}
        value={casing}
        options={CASINGS}
        onChange={(next) => onChange({ casing: next })}
      />
    </>
  )
}

interface FontWeightRowProps {
  label: string
  value: CaptionWordStyle['fontWeight']
  onChange(weight: (typeof FONT_WEIGHTS)[number]): void
}

export function FontWeightRow({ label, value = 'normal', onChange }: FontWeightRowProps) {
  const translate = useTranslate()
  return (
    <ChoiceRow
      label={label}
      value={value}
      options={FONT_WEIGHTS.map((weight) => [weight, translate(`editor.inspector.weights.${weight}`)])}
      onChange={onChange}
    />
  )
}
