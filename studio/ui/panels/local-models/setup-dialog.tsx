/*
 * Shows how much of each local model is on this machine and lets the user fetch, stop or remove
 * them. The dialog keeps no state of its own: LocalModelSetupStore supplies the phase, the error
 * and the bytes received, the phase picks the footer buttons, and these call the setup module
 * directly. Dismissing the dialog runs the same completeLocalModelSetup as its Done and Hide
 * buttons. The switch below the list is independent of all this and writes its setting at once.
 */
import { StudioSettingsStore } from '@/base/settings'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { LOCAL_MODELS, modelSize } from '@/local-ai/models/catalogue'
import {
  availableModels,
  completeLocalModelSetup,
  downloadLocalModels,
  LocalModelSetupStore,
  localModelProblem,
  missingBytes,
  removeLocalModels,
  stopLocalModelDownload,
} from '@/local-ai/models/setup'
import type { LocalModelEntry } from '@/local-ai/records'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Progress } from '@/ui/kit/progress'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '@/ui/panels/export/file-size'
import './setup-dialog.css'

/** Downloads the models that describe and find footage. */
export default function LocalModelSetupDialog() {
  const translate = useTranslate()
  // The selector takes the whole state, so the dialog renders again whenever the store changes,
  // byte counts included.
  const { phase, error, receivedBytes } = useStore(LocalModelSetupStore, (state) => state)
  // A plain call, not a subscription: the list is as fresh as the latest render, which a change of
  // the store brings about.
  const available = availableModels()
  const missing = available.reduce((sum, model) => sum + missingBytes(model), 0)
  // Summed over the whole catalogue rather than the available models, so bytes of a model that is
  // not available can still be removed. Partial downloads count, and a model without an entry adds
  // 0.
  const held = LOCAL_MODELS.reduce((sum, { id }) => sum + (receivedBytes[id] ?? 0), 0)
  const text = (name: TextIn<'localModels'>, values?: Record<string, string>) =>
    translate(`localModels.${name}`, values)
  // Open for as long as it is mounted: a request to close only calls completeLocalModelSetup and
  // hides nothing by itself.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && completeLocalModelSetup()}>
      <DialogContent className="quobrix-local-models">
        <DialogHeading title={text('title')} description={text('description')} />
        <ul>
          {LOCAL_MODELS.map((model) => (
            <ModelRow key={model.id} model={model} received={receivedBytes[model.id] ?? 0} />
          ))}
        </ul>
        {error && <p role="alert">{errorText(error)}</p>}
        <AutomaticSwitch />
        <DialogFooter>
          {held > 0 && (phase === 'ready' || phase === 'paused' || phase === 'error') && (
            <Button variant="ghost" onClick={removeLocalModels}>
              {text('remove', { size: fileSizeText(held) })}
            </Button>
          )}
          {phase === 'downloading' && (
            <Button variant="secondary" onClick={stopLocalModelDownload}>
              {text('stop')}
            </Button>
          )}
          {phase === 'downloading' || phase === 'ready' ? (
            <Button onClick={completeLocalModelSetup}>{text(phase === 'ready' ? 'done' : 'hide')}</Button>
          ) : (
            <Button disabled={phase === 'checking' || available.length === 0} onClick={downloadLocalModels}>
              {phase === 'checking' ? text('checking') : text('download', { size: fileSizeText(missing) })}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * With 50 of 200 bytes received the bar stands at 25. At 0 there is no bar, and at 200 the word
 * for ready replaces the size.
 */
function ModelRow({ model, received }: { model: LocalModelEntry; received: number }) {
  const translate = useTranslate()
  const { id } = model
  const size = modelSize(model)
  const name = translate(`localModels.models.${id}.label`)
  const isReady = received >= size
  const problem = localModelProblem(id)
  // False becomes undefined so that the attribute is left off; data-ready="false" would still
  // match a style for [data-ready].
  return (
    <li data-ready={isReady || undefined}>
      <strong>{name}</strong>
      <span>{isReady ? translate('localModels.ready') : fileSizeText(size)}</span>
      <p>{problem ? errorText(problem) : translate(`localModels.models.${id}.purpose`)}</p>
      {received > 0 && !isReady && <Progress aria-label={name} value={(100 * received) / size} />}
    </li>
  )
}

function AutomaticSwitch() {
  const translate = useTranslate()
  // Selects the one setting, so changes to other settings do not render the switch.
  const isAutomatic = useStore(StudioSettingsStore, (settings) => settings.autoAnalyzeImports)
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label names too.
    <label>
      {translate('localModels.automatic')}
      <Switch
        checked={isAutomatic}
        onCheckedChange={(isOn) => StudioSettingsStore.getState().setSetting('autoAnalyzeImports', isOn)}
      />
    </label>
  )
}
