/*
 * Asks for a name and saves the animation of a clip as a preset. requestPresetSave puts a request
 * into a store, which opens the mounted dialog, and close clears it again after a save or when the
 * dialog is dismissed. The form captures the animation anew for each choice of library or slot,
 * lists what is carried and what is left, and passes the content to saveAnimationPreset.
 */
import { type FormEvent, useMemo, useState } from 'react'
import type { PresetSlot } from '@/animation/presets/records'
import { type CapturedPart, captureSavedPreset, type PresetCapture } from '@/animation/presets/saved-presets'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogCloseButton, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import './save-animation-preset-dialog.css'
import { saveAnimationPreset } from './saved-preset-store'

/**
 * Names the clip by id, so the dialog shows the item as it is in the store now and not as it was
 * when asked.
 */
interface SaveRequest {
  itemId: string
  /** Only these keys. */
  keys?: readonly string[]
}

/**
 * Null means closed. There is room for one request, and a later one takes its place.
 */
const SaveRequestStore = createStore<{ request: SaveRequest | null }>(() => ({ request: null }))
const SLOTS: readonly PresetSlot[] = ['in', 'emphasis', 'span', 'loop', 'out']

export function requestPresetSave(request: SaveRequest): void {
  SaveRequestStore.setState({ request })
}

/** What of the clip's animation a preset would take; nothing where there is none. */
export function captureClipAnimation(
  item: TimelineItem,
  choice?: Parameters<typeof captureSavedPreset>[3],
): PresetCapture | undefined {
  const canvas = openTimelineCanvas()
  const context = { fps: canvas.fps, frame: canvas, base: fittedTransform(item, canvas) }
  // Reads the keyframes without subscribing, so a component that calls this sees later edits of
  // them only when it calls again.
  return captureSavedPreset(item, KeyframesStore.getState().getKeyframesForItem(item.id), context, choice)
}

export function SaveAnimationPresetDialog() {
  const translate = useTranslate()
  const request = useStore(SaveRequestStore, (state) => state.request)
  const item = useStore(ItemsStore, (state) => state.itemById.get(request?.itemId ?? ''))
  // Also covers a clip that is removed while the dialog is open: the lookup then finds nothing and
  // the dialog goes away.
  if (!request || !item) return null
  const text = request.keys ? 'keysDescription' : 'description'
  return (
    <Dialog open onOpenChange={(open) => !open && close()}>
      <DialogContent className="quobrix-save-preset">
        <DialogHeading
          title={translate('presets.saved.dialog.title')}
          description={translate(`presets.saved.dialog.${text}`)}
        />
        <SaveForm key={`${item.id} ${request.keys?.join(' ')}`} item={item} keys={request.keys} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * The dialog keys this form by item and keys, so a request for another clip starts with an empty
 * name and no choice.
 */
function SaveForm({ item, keys }: { item: TimelineItem; keys?: readonly string[] }) {
  const translate = useTranslate()
  const [name, setName] = useState('')
  // Empty until the person picks something, and the capture settles library and slot by itself.
  // The controls therefore show the values of the capture and not this state. Picking a library
  // drops the chosen slot, while picking a slot keeps the library.
  const [choice, setChoice] = useState<{ library?: 'text' | 'motion'; slot?: PresetSlot }>({})
  const [isSaving, setSaving] = useState(false)
  // The memo keeps typing in the name field from capturing again. It compares keys by reference,
  // which holds as long as the request stays the same.
  const capture = useMemo(() => captureClipAnimation(item, { keys, ...choice }), [item, keys, choice])

  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (!capture) return
    const { library, slot, content } = capture
    setSaving(true)
    try {
      const entry = { capture: 'relative', content } as const
      // False means that the name is taken. The form then stays open with its text, so that
      // another name can be tried; an error that is thrown keeps it open too.
      const isSaved = await saveAnimationPreset({ name: name.trim(), library, slot, entry })
      if (isSaved) close()
      else notices.warning(translate('presets.saved.renameTaken'))
    } catch (error) {
      notices.error(translate('editor.animatePresets.saveFailed'), { description: errorText(error as Error) })
    }
    // Reached after an error as well, since the catch doesn't return, so the button works again
    // for the next try.
    setSaving(false)
  }
  // Stands after the hooks, which have to run in the same order on every render.
  if (!capture) return <p>{translate('presets.saved.noAnimation')}</p>
  return (
    <form onSubmit={save}>
      <Input
        aria-label={translate('presets.saved.rename')}
        placeholder={translate('presets.saved.rename')}
        value={name}
        maxLength={80}
        autoFocus
        onChange={({ target }) => setName(target.value)}
      />
      {capture.libraries.length > 1 && (
        <Segmented
          label={translate('library.savedFor')}
          value={capture.library}
          options={capture.libraries.map((value) => [value, translate(`library.animated.${value}`)])}
          onChange={(library) => setChoice({ library })}
        />
      )}
      <Segmented
        label={translate('presets.slotsLabel')}
        value={capture.slot}
        options={SLOTS.map((value) => [value, translate(`editor.motionPresets.categories.${value}`)])}
        onChange={(slot) => setChoice({ ...choice, slot })}
      />
      <PartsList heading={translate('library.parts.carried')} sign="✓" parts={capture.carried} />
      <PartsList heading={translate('library.parts.left')} sign="–" parts={capture.notCarried} />
      <DialogFooter>
        <DialogCloseButton>{translate('common.cancel')}</DialogCloseButton>
        <Button type="submit" disabled={!name.trim() || isSaving}>
          {translate('library.save')}
        </Button>
      </DialogFooter>
    </form>
  )
}

function PartsList(props: { heading: string; sign: '✓' | '–'; parts: readonly CapturedPart[] }) {
  const { heading, sign, parts } = props
  const translate = useTranslate()
  // An empty list leaves out its heading too.
  if (parts.length === 0) return null
  return (
    <section data-left={sign === '–' || undefined}>
      <h3>{heading}</h3>
      <ul>
        {parts.map(({ part, count }) => (
          <li key={part}>{`${sign} ${translate(`presets.saved.parts.${part}`, { count })}`}</li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Clearing the request is what closes the dialog, which has no open state of its own.
 */
function close(): void {
  SaveRequestStore.setState({ request: null })
}
