/*
 * Lets the person choose how speech is heard, starts the work and shows its progress or failure.
 * `TranscriptionWorkStore` decides what is visible: a request opens the dialog, `running` swaps
 * the options for a bar, and `failure` adds a message to them. Model, precision and language are
 * remembered between openings, whereas hosted use and output mode start afresh. What
 * `runTranscription` hears is announced here only when no captions were asked for.
 */
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { formatDurationText } from '@/document/values/timecode'
import { hostedAccount } from '@/storage/session'
import {
  DEVICE_MODELS,
  FALLBACK_MODEL,
  HOSTED_MODEL,
  hasOwnScript,
  type OutputMode,
  QUANTIZATIONS,
} from '@/text/speech/transcription-models'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { useTranslate } from '@/ui/kit/use-translate'
import { spokenLanguages } from '@/ui/shell/home/spoken-languages'
import { useStoredChoice } from '@/ui/shell/home/stored-choice'
import { DialogChoice } from './dialog-choice'
import './transcription-dialog.css'
import { NoSpeechError, runTranscription, TranscriptionWorkStore } from './transcription-work'

const MODEL_KEY = 'quobrix:transcription:model'
const PRECISION_KEY = 'quobrix:transcription:precision'
const LANGUAGE_KEY = 'quobrix:transcription:language'
/**
 * Exists only in this dialog: the language is left out of the call when this is chosen.
 */
const AUTOMATIC = 'auto'
const OUTPUT_MODES: readonly OutputMode[] = ['native', 'english', 'romanized']

/** Asks what is spoken and how to hear it, then shows how far the work is. */
export function TranscriptionDialog() {
  const request = useStore(TranscriptionWorkStore, (state) => state.request)
  // Clip ids in the request mean captions for those clips; without them just a transcript is made.
  // The options are mounted with the request, so their unsaved state begins anew at each opening.
  return request && <TranscriptionOptions hasCaptions={request.clipIds !== undefined} />
}

function TranscriptionOptions({ hasCaptions }: { hasCaptions: boolean }) {
  const translateText = useTranslate()
  const { running, failure, close } = useStore(TranscriptionWorkStore, (state) => state)
  // Uploading is chosen each time anew.
  const [isHosted, setIsHosted] = useState(false)
  const languages = spokenLanguages()
  const models = DEVICE_MODELS.map(({ id }) => id)
  // Doubles as the list of values accepted from storage, so a remembered code has to be among the
  // languages offered now.
  const codes = [AUTOMATIC, ...languages.map(({ code }) => code)]
  const [model, setModel] = useStoredChoice(MODEL_KEY, models, FALLBACK_MODEL)
  const [quantization, setQuantization] = useStoredChoice(PRECISION_KEY, QUANTIZATIONS, 'hybrid')
  const [language, setLanguage] = useStoredChoice(LANGUAGE_KEY, codes, AUTOMATIC)
  const [outputMode, setOutputMode] = useState<OutputMode>('native')
  const text = (name: TextIn<'media.transcribe'>, values?: object) =>
    translateText(`media.transcribe.${name}`, { ...values })
  // Serves as a flag and as a number: a device model that detects the language itself gives the
  // count named in the text, and the language choice is replaced by that text. It is undefined for
  // the hosted model and for models without such a count.
  const detected = isHosted ? undefined : DEVICE_MODELS.find(({ id }) => id === model)?.detectedLanguages

  const start = async () => {
    // Hosted work gets an output mode, work on the device a precision, never both. A language is
    // sent only if one was picked and can be heeded: with German remembered and a model that
    // detects by itself, none is sent, but the choice is still there for the next model.
    const heard = await runTranscription({
      ...(isHosted ? { model: HOSTED_MODEL, outputMode } : { model, quantization }),
      ...(language !== AUTOMATIC && !detected && { language }),
    })
    // Captions show up on the timeline themselves and need no notice.
    if (hasCaptions) return
    // One notice for each entry heard. An `end` of 0 means there is no stretch to name, so a
    // general sentence takes the place of the range.
    for (const { name, start, end } of heard) {
      const range = { start: formatDurationText(start), end: formatDurationText(end) }
      const description =
        end > 0 ? translate('transcript.detectedRange', range) : translate('transcript.sourceAnalyzed')
      notices.success(translate('media.transcribe.ready', { name }), { description })
    }
  }
  // The cancel button stays in both states and calls the same `close` as dismissing the dialog.
  // The start button is missing while work runs, so a second start cannot be made from here.
  return (
    // The person works on while the speech is heard.
    <Dialog open modal={false} onOpenChange={(open) => !open && close()}>
      <DialogContent
        className="quobrix-transcription"
        aria-modal={false}
        showCloseButton={false}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeading
          title={translateText(hasCaptions ? 'transcript.generate' : 'media.card.generateTranscript')}
          description={running ? stageText(running.stage) : text(isHosted ? 'hosted' : 'onDevice')}
        />
        {running ? (
          <Progress value={100 * running.progress} aria-label={stageText(running.stage)} />
        ) : (
          <>
            <DialogChoice
              id="transcribe-model"
              label={text('model')}
              value={isHosted ? HOSTED_MODEL : model}
              options={[
                ...DEVICE_MODELS.map(({ id, label }): [string, string] => [id, label]),
                ...(hostedAccount() ? [[HOSTED_MODEL, text('hostedModel')] as [string, string]] : []),
              ]}
              onChange={(value) => {
                // The hosted entry is kept in its own state and never written to the remembered
                // model. Someone who tries it and opens the dialog again therefore finds the last
                // device model selected.
                setIsHosted(value === HOSTED_MODEL)
                if (value !== HOSTED_MODEL) setModel(value)
              }}
            />
            {!isHosted && (
              <DialogChoice
                id="transcribe-precision"
                label={text('precision')}
                value={quantization}
                options={QUANTIZATIONS.map((id) => [id, text(`precisions.${id}`)])}
                onChange={(value) => setQuantization(value as typeof quantization)}
              />
            )}
            {detected ? (
              <div className="quobrix-dialog-choice">
                <span>{text('language')}</span>
                <span>{text('autoDetect')}</span>
                <p>
                  {text('parakeetAutoDetects', { count: detected })} {text('parakeetChooseWhisper')}
                </p>
              </div>
            ) : (
              <DialogChoice
                id="transcribe-language"
                label={text('language')}
                value={language}
                options={[
                  [AUTOMATIC, text('autoDetect')],
                  ...languages.map(({ code, name }): [string, string] => [code, name]),
                ]}
                onChange={setLanguage}
              >
                {(isHosted || language === AUTOMATIC) && <p>{languageHint(language)}</p>}
              </DialogChoice>
            )}
            {isHosted && (
              <DialogChoice
                id="transcribe-output"
                label={text('output')}
                value={outputMode}
                options={OUTPUT_MODES.filter((mode) => isOffered(mode, language)).map((mode) => [
                  mode,
                  text(`outputs.${mode}`),
                ])}
                onChange={(value) => setOutputMode(value as OutputMode)}
              />
            )}
          </>
        )}
        {failure !== null && <p role="alert">{failureText(failure, hasCaptions)}</p>}
        <DialogFooter>
          <Button variant="outline" onClick={close}>
            {translateText('common.cancel')}
          </Button>
          {!running && (
            <Button onClick={start}>
              {failure === null
                ? translateText(hasCaptions ? 'transcript.generate' : 'media.card.generateTranscript')
                : translateText('transcript.tryAgain')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Shown beneath the language choice for the automatic setting, and for every language when the
 * hosted model is chosen. A picked language gets one of two hints, depending on whether it has a
 * script of its own.
 */
function languageHint(code: string): string {
  if (code === AUTOMATIC) return translate('media.transcribe.hints.auto')
  const language = spokenLanguages().find((entry) => entry.code === code)?.name
  return translate(`media.transcribe.hints.${hasOwnScript(code) ? 'mixed' : 'single'}`, { language })
}

/** English words stand out only in a text of other letters. */
function isOffered(mode: OutputMode, language: string): boolean {
  // The other modes are offered for every language. With automatic detection the language is not
  // known beforehand, so the romanized mode stays available there too.
  return mode !== 'romanized' || language === AUTOMATIC || hasOwnScript(language)
}

/**
 * Only the download has wording of its own; any other stage reads as transcribing.
 */
function stageText(stage: string): string {
  return translate(stage === 'downloading' ? 'media.transcribe.loadingModel' : 'transcript.transcribing')
}

function failureText(failure: unknown, hasCaptions: boolean): string {
  // Tested first, because hearing no speech has its own sentence, the same for captions and
  // transcripts.
  if (failure instanceof NoSpeechError) return translate('media.transcribe.noSpeech')
  const what = hasCaptions ? 'transcriptionFailed' : 'toastTranscribeFailed'
  // The sentence passed along depends on what was asked for, captions or a transcript.
  return errorText(failure as Error, translate(`transcript.${what}`))
}
