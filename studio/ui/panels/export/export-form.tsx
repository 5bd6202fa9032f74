/*
 * Lays out the settings of a new export as a controlled form. It keeps no choices itself: each
 * control sends a complete new set of choices up, and the values come back through the props. The
 * rows depend on the project and the format, so picture settings vanish for audio and caption rows
 * need captions. Smaller components below turn numbers, nulls and indexes into the strings a
 * select works with, and back again.
 */
import { EXPORT_FORMATS, type ExportFormatId } from '@quobrix/agent-core/export-formats'
import { type ReactNode, useId, useState } from 'react'
import type { ExportSettings } from '@/media/records'
import { Button } from '@/ui/kit/button'
import { ColorField } from '@/ui/kit/color-field'
import { Input } from '@/ui/kit/input'
import { frameRateText } from '@/ui/kit/number-text'
import { Segmented } from '@/ui/kit/segmented'
import {
  Choice,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectTrigger,
} from '@/ui/kit/select'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  type ExportChoices,
  exportSize,
  frameRateChoices,
  needsMatte,
  sizeChoices,
  withColorSpace,
} from './export-choices'
import { ExportColorSpaceSelect } from './export-color-space-select'
import { ExportLoudnessSelect } from './export-loudness-select'
import type { ExportSource } from './export-source'
import { SUBTITLE_FORMATS, type SubtitleChoice } from './save-subtitles'

/**
 * File name and span travel apart from `choices`, because they belong to one project while the
 * choices are kept for the next.
 */
interface ExportFormProps {
  source: ExportSource
  choices: ExportChoices
  fileName: string
  /** Only the span between the in and the out point. */
  isSpanOnly: boolean
  onChange(choices: ExportChoices): void
  onFileNameChange(fileName: string): void
  onSpanOnlyChange(isSpanOnly: boolean): void
  onSaveSubtitles(choice: SubtitleChoice): void
}

export function ExportForm(props: ExportFormProps) {
  const {
    source,
    choices,
    fileName,
    isSpanOnly,
    onChange,
    onFileNameChange,
    onSpanOnlyChange,
    onSaveSubtitles,
  } = props
  const translate = useTranslate()
  // Merges one changed field into the current choices, since `onChange` expects the whole set. The
  // colour space goes through `withColorSpace` instead, because a ten-bit space changes the format
  // in the same step.
  const change = (patch: Partial<ExportChoices>) => onChange({ ...choices, ...patch })
  // Hides the rows for the picture without clearing their values, so that they are back when the
  // person returns from an audio format to a video one.
  const isVideo = EXPORT_FORMATS[choices.format].mode === 'video'
  return (
    <div className="quobrix-export-form">
      <Row label={translate('export.settings.fileName')}>
        {(id) => (
          <Input
            id={id}
            value={fileName}
            maxLength={200}
            onChange={({ currentTarget }) => onFileNameChange(currentTarget.value)}
          />
        )}
      </Row>
      <Row label={translate('export.settings.format')}>
        {(id) => <FormatSelect id={id} value={choices.format} onChange={(format) => change({ format })} />}
      </Row>
      {isVideo && (
        <>
          <Row label={translate('export.settings.size')}>
            {(id) => (
              <ValueSelect
                id={id}
                value={choices.shortSide}
                options={sizeChoices(source)}
                nameOf={(side) => sizeName(source, side)}
                onChange={(shortSide) => change({ shortSide })}
              />
            )}
          </Row>
          <Row label={translate('export.settings.frameRate')}>
            {(id) => (
              <ValueSelect
                id={id}
                value={choices.frameRate}
                options={frameRateChoices(source)}
                nameOf={(rate) => frameRateText(rate ?? source.fps)}
                onChange={(frameRate) => change({ frameRate })}
              />
            )}
          </Row>
          <Row label={translate('export.settings.quality')}>
            {() => <QualityChoice value={choices.quality} onChange={(quality) => change({ quality })} />}
          </Row>
          <ExportColorSpaceSelect
            value={choices.colorSpace}
            allowDisplayP3={source.colorSpace === 'display-p3'}
            onChange={(colorSpace) => onChange(withColorSpace(choices, colorSpace))}
          />
          {source.isTransparent && needsMatte(choices) && (
            <Row label={translate('export.settings.matteColor')}>
              {(id) => (
                <ColorField
                  id={id}
                  label={translate('export.settings.matteColor')}
                  color={choices.matteColor}
                  onCommit={(matteColor) => change({ matteColor })}
                />
              )}
            </Row>
          )}
        </>
      )}
      <ExportLoudnessSelect
        value={choices.loudness ?? source.loudness}
        onChange={(loudness) => change({ loudness })}
      />
      {isVideo && source.captionLanguages.length > 0 && (
        <Row label={translate('export.settings.burnCaptions')}>
          {(id) => (
            <Switch
              id={id}
              checked={choices.burnCaptions}
              onCheckedChange={(burnCaptions) => change({ burnCaptions })}
            />
          )}
        </Row>
      )}
      {source.captionLanguages.length > 0 && (
        <SubtitleFileRow languages={source.captionLanguages} onSave={onSaveSubtitles} />
      )}
      {source.span && (
        <Row label={translate('export.settings.spanOnly')}>
          {(id) => <Switch id={id} checked={isSpanOnly} onCheckedChange={onSpanOnlyChange} />}
        </Row>
      )}
    </div>
  )
}

/**
 * The order of `languages` matters, as the row refers to a language by its index.
 */
interface SubtitleFileRowProps {
  languages: readonly string[]
  onSave(choice: SubtitleChoice): void
}

/** Players show all lines of a file at once, so that it holds one language unless all are asked for. */
function SubtitleFileRow({ languages, onSave }: SubtitleFileRowProps) {
  const translate = useTranslate()
  // Holds an index as text. With two languages the options are '0', '1' and, for all of them, '2'.
  // `languages[2]` is undefined, and so the choice goes out without a language. With a single
  // language the select is hidden and '0' stays in force.
  const [chosen, setChosen] = useState('0')
  const label = translate('export.settings.subtitleFile')
  // A language can be an empty string, which would give a blank option, so the general name for
  // captions takes its place. The saved choice still carries the original string.
  const names = languages.map((name) => name || translate('captionEditor.view'))
  return (
    <div className="quobrix-export-row">
      <span>{label}</span>
      <div className="quobrix-export-subtitles">
        {languages.length > 1 && (
          <Choice
            aria-label={label}
            value={chosen}
            options={[...names, translate('captionEditor.scopes.all')].map((name, at) => [String(at), name])}
            onChange={setChosen}
          />
        )}
        {SUBTITLE_FORMATS.map((format) => (
          <Button
            key={format.format}
            variant="secondary"
            size="sm"
            onClick={() => onSave({ format: format.format, language: languages[Number(chosen)] })}
          >
            {format.label}
          </Button>
        ))}
      </div>
    </div>
  )
}

/**
 * Makes the id that ties label and control together and hands it to the child function. A control
 * that ignores it, as the quality row does, has to bring its own label.
 */
function Row({ label, children }: { label: string; children(id: string): ReactNode }) {
  const id = useId()
  return (
    <div className="quobrix-export-row">
      <label htmlFor={id}>{label}</label>
      {children(id)}
    </div>
  )
}

interface FormatSelectProps {
  id: string
  value: ExportFormatId
  onChange(value: ExportFormatId): void
}

function FormatSelect({ id, value, onChange }: FormatSelectProps) {
  const translate = useTranslate()
  // `mode` is compared with the mode of each entry in `EXPORT_FORMATS`. A format with a third mode
  // would appear in neither group.
  const groups = [
    { mode: 'video', label: translate('export.settings.video') },
    { mode: 'audio', label: translate('export.settings.audio') },
  ]
  // The cast holds because the item values are the keys of `EXPORT_FORMATS`.
  return (
    <Select value={value} onValueChange={(next) => onChange(next as ExportFormatId)}>
      <SelectTrigger id={id} />
      <SelectContent>
        {groups.map(({ mode, label }) => (
          <SelectGroup key={mode}>
            <SelectLabel>{label}</SelectLabel>
            {Object.entries(EXPORT_FORMATS)
              .filter(([, format]) => format.mode === mode)
              .map(([format, { label: name }]) => (
                <SelectItem key={format} value={format}>
                  {name}
                </SelectItem>
              ))}
          </SelectGroup>
        ))}
      </SelectContent>
    </Select>
  )
}

/**
 * Null is a real option here and stands for the project's own value, so `nameOf` must have a name
 * for it.
 */
interface ValueSelectProps {
  id: string
  value: number | null
  options: readonly (number | null)[]
  nameOf(value: number | null): string
  onChange(value: number | null): void
}

/**
 * Shows a number that isn't on offer as null, without changing the stored choice. If 25 fps was
 * chosen and the next project runs at 25, the list leaves 25 out. The null entry is shown, which
 * bears the same rate as its name, and the export still uses 25.
 */
function ValueSelect({ id, value, options, nameOf, onChange }: ValueSelectProps) {
  // A choice of another project may not be offered for this one.
  const shown = options.includes(value) ? value : null
  // Select values are strings, so null travels as 'null' and is caught before `Number`, which
  // would make NaN of it.
  return (
    <Choice
      id={id}
      value={String(shown)}
      options={options.map((option) => [String(option), nameOf(option)])}
      onChange={(next) => onChange(next === 'null' ? null : Number(next))}
    />
  )
}

interface QualityChoiceProps {
  value: ExportSettings['quality']
  onChange(value: ExportSettings['quality']): void
}

function QualityChoice({ value, onChange }: QualityChoiceProps) {
  const translate = useTranslate()
  return (
    <Segmented
      label={translate('export.settings.quality')}
      value={value}
      options={[
        ['low', translate('export.settings.qualityOption.low')],
        ['medium', translate('export.settings.qualityOption.medium')],
        ['high', translate('export.settings.qualityOption.high')],
      ]}
      onChange={onChange}
    />
  )
}

/**
 * Names a size by the pixels that will be written, after scaling and rounding. For a canvas of
 * 1920 by 1080 and a short side of 720 this gives 1280 × 720; null gives the canvas itself.
 */
function sizeName(source: ExportSource, shortSide: number | null): string {
  const { width, height } = exportSize(source, shortSide)
  return `${width} × ${height}`
}
