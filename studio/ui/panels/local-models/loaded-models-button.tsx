/*
 * Sums up the local models in one button and lists them in a popover where they can be unloaded.
 * The button and the rows both draw from the records in LocalRuntimeStore: the button from a
 * summary of them, each row from its own record. Unloading is asked of RuntimeRegistry, and the
 * display changes when the store does.
 */
import { Cpu, LoaderCircle, X } from 'lucide'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { LocalRuntimeStore, RuntimeRegistry, summarizeLocalModels } from '@/local-ai/models/runtimes'
import type { LocalRuntimeRecord } from '@/local-ai/records'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { useTranslate } from '@/ui/kit/use-translate'
import { fileSizeText } from '@/ui/panels/export/file-size'
import './loaded-models.css'

const ModelsIcon = createIcon(Cpu, 'ModelsIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')
const UnloadIcon = createIcon(X, 'UnloadIcon')

/** The models that take up memory; there only while there are some. */
export function LoadedModelsButton() {
  const translate = useTranslate()
  const runtimesById = useStore(LocalRuntimeStore, (state) => state.runtimesById)
  const summary = summarizeLocalModels(runtimesById)
  // Without a summary the whole part goes, an open popover included.
  if (!summary) return null
  // Label parts that are empty are dropped, so a full one reads "Voice Small · Ready · WASM". The
  // button that unloads all needs a count of at least two, since for a single model its own row is
  // enough.
  const { primaryLabel, state, backendLabel, unloadableCount } = summary
  // While there is a loading phase, its text is shown in place of the state's.
  const status = translate(`localModels.states.${summary.loadingPhase ?? state}`)
  const isBusy = state === 'loading' || state === 'running'
  // The failed mark is true or undefined, not false: React leaves out an undefined data attribute
  // but writes false as text, which a style for the attribute would still match.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <IconButton
          label={[primaryLabel, status, backendLabel].filter(Boolean).join(' · ')}
          data-failed={state === 'error' || undefined}
          data-tooltip-side="bottom"
        >
          {isBusy ? <BusyIcon className="quobrix-spinning" /> : <ModelsIcon />}
        </IconButton>
      </PopoverTrigger>
      <PopoverContent
        align="end"
        aria-label={translate('localModels.loaded')}
        className="quobrix-loaded-models"
      >
        <h2>{translate('localModels.loaded')}</h2>
        <ul>
          {Object.values(runtimesById).map((runtime) => (
            <LoadedModel key={runtime.id} runtime={runtime} />
          ))}
        </ul>
        {unloadableCount > 1 && (
          <Button variant="secondary" size="xs" onClick={RuntimeRegistry.unloadAll}>
            {translate('localModels.unloadAll')}
          </Button>
        )}
      </PopoverContent>
    </Popover>
  )
}

function LoadedModel({ runtime }: { runtime: LocalRuntimeRecord }) {
  const translate = useTranslate()
  const { id, featureLabel, modelLabel, state, loadingPhase, loadedBytes, error, unloadable } = runtime
  // The phase counts only while the state is loading; one that is still on a ready record is
  // passed over.
  const status = translate(`localModels.states.${(state === 'loading' && loadingPhase) || state}`)
  // Zero or unknown bytes give no size, and the join below then skips it.
  const size = state === 'loading' && loadedBytes ? fileSizeText(loadedBytes) : undefined
  // The error text takes the place of the details only in the error state, so an error kept on a
  // record in another state stays hidden.
  return (
    <li>
      <div>
        <strong>{featureLabel}</strong>
        <p>
          {error && state === 'error'
            ? errorText(error)
            : [modelLabel, status, size].filter(Boolean).join(' · ')}
        </p>
      </div>
      {unloadable && (
        <IconButton
          icon={UnloadIcon}
          label={translate('localModels.unload', { name: modelLabel })}
          onClick={() => RuntimeRegistry.unloadRuntime(id)}
        />
      )}
    </li>
  )
}
