/*
 * Collects the settings of a music track and hands them to the quick tool run it is given. Each
 * choice lives in local state as a string id, and submitting the form calls `make`, which turns
 * those ids into one request for `run.go`. Style, mood and length start with a value, so the form
 * can be submitted at once. While `run.running` is true the inputs are disabled, so what is on
 * screen stays what was requested.
 */
import { useState } from 'react'
import type { MusicMood, MusicStyle } from '@/audio/records'
import { formatDurationText } from '@/document/values/timecode'
import type { ProjectSummary } from '@/storage/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceChip } from './choice-chip'
import { OptionGroup } from './option-group'
import { QuickToolForm, RunButton } from './quick-tool-form'
import { NEW_PROJECT, TargetChip } from './target-chip'
import type { QuickToolRun } from './use-quick-tool-run'

const STYLES: readonly MusicStyle[] = ['launch', 'corporate', 'ambient', 'cinematic']
const MOODS: readonly MusicMood[] = ['low', 'medium', 'high']
/**
 * Seconds, kept as strings because the chip's choices carry string ids; '90' becomes the number 90
 * for its label and again in the request.
 */
const LENGTHS = ['15', '30', '60', '90', '120', '180', '300']

/** Composes a track of its own length, in a new project or under a film that is there. */
export default function MusicForm(props: { run: QuickToolRun; recent: readonly ProjectSummary[] }) {
  const { run, recent } = props
  const translate = useTranslate()
  const [style, setStyle] = useState<MusicStyle>('launch')
  const [mood, setMood] = useState<MusicMood>('medium')
  const [seconds, setSeconds] = useState('60')
  const [target, setTarget] = useState(NEW_PROJECT)

  // The name is the translated title of the style, so it follows the interface language. Spreading
  // `false` adds no key, so `target` is absent for a new project and holds a project's id
  // otherwise.
  const make = () =>
    run.go({
      tool: 'music',
      name: translate(`quickTools.styles.${style}.name`),
      style,
      mood,
      seconds: Number(seconds),
      ...(target !== NEW_PROJECT && { target }),
    })

  return (
    <QuickToolForm
      tool="music"
      onRun={make}
      note={translate('quickTools.notes.music')}
      error={run.error}
      main={
        <OptionGroup
          label={translate('quickTools.fields.style')}
          value={style}
          onChange={(id) => setStyle(id as MusicStyle)}
          disabled={run.running}
          options={STYLES.map((id) => ({
            id,
            name: translate(`quickTools.styles.${id}.name`),
            hint: translate(`quickTools.styles.${id}.hint`),
          }))}
        />
      }
      chips={
        <>
          <ChoiceChip
            label={translate('quickTools.fields.mood')}
            value={mood}
            choices={MOODS.map((id) => ({ id, label: translate(`quickTools.moods.${id}`) }))}
            onChange={(id) => setMood(id as MusicMood)}
            disabled={run.running}
          />
          <ChoiceChip
            label={translate('quickTools.fields.length')}
            value={seconds}
            choices={LENGTHS.map((id) => ({ id, label: formatDurationText(Number(id)) }))}
            onChange={setSeconds}
            disabled={run.running}
          />
        </>
      }
      target={<TargetChip recent={recent} value={target} onChange={setTarget} disabled={run.running} />}
      action={<RunButton label={translate('quickTools.tools.music.run')} running={run.running} />}
    />
  )
}
