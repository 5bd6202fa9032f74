/*
 * Collects a name, a frame and a frame rate and hands them to the quick tool's run, which also
 * supplies the running state and the error shown here. Frame and rate start from the stored
 * choices of an earlier run, with a default for each; the name starts empty.
 */
import { useState } from 'react'
import { keepText, storedChoice } from '@/base/stored-value'
import { FRAME_PRESETS } from '@/creation/home/frame-presets'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { Input } from '@/ui/kit/input'
import { frameRateText } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import { ProjectFrameArtwork } from '../frame-artwork'
import { FRAME_RATES } from '../frames'
import { ChoiceChip } from './choice-chip'
import { OptionGroup } from './option-group'
import { QuickToolForm, RunButton } from './quick-tool-form'
import type { QuickToolRun } from './use-quick-tool-run'
import './blank-form.css'

const FRAME_KEY = 'quobrix:quick-tools:frame'
const RATE_KEY = 'quobrix:quick-tools:fps'
const FRAME_IDS = FRAME_PRESETS.map(({ id }) => id)
/**
 * Rates are handled as text, since both the stored value and the chip's ids are strings: 30 is
 * held as '30' and becomes a number again when the run is started.
 */
const RATES = FRAME_RATES.map(String)
const LONGEST_NAME = 100

/** An empty timeline in the frame that the person picks. */
export function BlankForm({ run }: { run: QuickToolRun }) {
  const translate = useTranslate()
  const [name, setName] = useState('')
  // Given as a function, so storage is read for the first render and not again on later ones.
  const [frame, setFrame] = useState(() => storedChoice(FRAME_KEY, FRAME_IDS, 'widescreen'))
  const [rate, setRate] = useState(() => storedChoice(RATE_KEY, RATES, String(DEFAULT_CANVAS.fps)))

  // An empty name is passed on as it is; the untitled name in the field is merely a placeholder.
  const create = () =>
    run.go({ tool: 'blank', name, frame, fps: Number(rate) }, () => {
      // Stored from the callback handed to the run, not while picking, so a choice that was just
      // tried out does not become the next default.
      keepText(FRAME_KEY, frame)
      keepText(RATE_KEY, rate)
    })

  return (
    <QuickToolForm
      tool="blank"
      onRun={create}
      error={run.error}
      main={
        <OptionGroup<typeof frame>
          label={translate('projects.frames.label')}
          value={frame}
          onChange={setFrame}
          disabled={run.running}
          options={FRAME_PRESETS.map((preset) => ({
            id: preset.id,
            name: translate(`projects.frames.${preset.id}`),
            hint: `${preset.width} × ${preset.height}`,
            picture: <ProjectFrameArtwork template={preset} compact />,
          }))}
        />
      }
      chips={
        <>
          <Input
            className="quobrix-blank-name"
            value={name}
            maxLength={LONGEST_NAME}
            placeholder={translate('projects.form.untitledName')}
            aria-label={translate('projects.form.name')}
            onChange={(event) => setName(event.currentTarget.value)}
          />
          <ChoiceChip
            label={translate('projects.form.fps')}
            value={rate}
            choices={RATES.map((id) => ({ id, label: frameRateText(Number(id)) }))}
            onChange={setRate}
            disabled={run.running}
          />
        </>
      }
      action={<RunButton label={translate('projects.form.create')} running={run.running} />}
    />
  )
}
