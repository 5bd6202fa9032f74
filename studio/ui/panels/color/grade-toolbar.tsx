/*
 * Draws the row of buttons that balance, copy, paste, import, export and clear a clip's colour
 * grade. Balance goes through the shared grade effect functions, as the wheels' own edits can,
 * while import and clear change the clip's effect list directly. Buttons are disabled when their
 * input is absent: no grade on the clip, nothing copied, or a clip that is not under the playhead.
 */
import { errorText } from '@/base/text-error'
import './grade-toolbar.css'
import { ClipboardPaste, Copy, Download, FolderOpen, RotateCcw, WandSparkles } from 'lucide'
import { type ChangeEvent, useRef } from 'react'
import { drawLater } from '@/base/late-views'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { addEffect, setEffects, updateEffect } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { gpuEffectDefaults } from '@/document/values/effect-params'
import { colorWheels } from '@/effects/color/color-wheels'
import { GradeClipboardStore } from '@/effects/color/grade-clipboard'
import { encodeCubeLut, lut } from '@/effects/color/lut'
import { parseCubeLut } from '@/effects/lut'
import { exportClipGradeLut } from '@/media/export/grade-lut'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { autoBalanceGrade } from './auto-balance'
import { commitGrade, readGradeNumber, useGradeEffect } from './grade-effect'
import { pixelsOf, sampleShownPicture } from './shown-picture'
import { useIsUnderPlayhead } from './under-playhead'

/**
 * The icons are made once, outside the component, so that each render passes the same ones on.
 */
const BalanceIcon = createIcon(WandSparkles, 'BalanceIcon')
const CopyIcon = createIcon(Copy, 'CopyIcon')
const PasteIcon = createIcon(ClipboardPaste, 'PasteIcon')
const ImportIcon = createIcon(FolderOpen, 'ImportIcon')
const ExportIcon = createIcon(Download, 'ExportIcon')
const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

const log = createLogger('ColorGrade')

export function GradeToolbar({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // On a clip without colour wheels this is a draft, and the commit in balance is what adds the
  // effect.
  const wheels = useGradeEffect(item, colorWheels.id)
  const hasCopied = useStore(GradeClipboardStore, (state) => state.grade !== null)
  const file = useRef<HTMLInputElement>(null)
  // These are taken without a subscription. hasGrade is still worked out anew on each render from
  // the item passed in, while the Paste button needs the subscription above to notice a copy.
  const { copyClipGrade, pasteClipGrade, hasClipGrade } = GradeClipboardStore.getState()
  const hasGrade = hasClipGrade(item)
  const isShown = useIsUnderPlayhead(item)

  const balance = async () => {
    const picture = await sampleShownPicture()
    if (!picture) return
    // The numbers are read after the wait for the picture, so a value that changed in the meantime
    // is taken as it is now. Without a picture the grade stays as it was.
    const read = (param: string) => readGradeNumber(wheels, param)
    const current = {
      lift: read('lift'),
      gain: read('gain'),
      temperature: read('temperature'),
      tint: read('tint'),
    }
    // The results go in with one commit, so a single undo takes back the whole balance.
    commitGrade(wheels, { ...autoBalanceGrade(pixelsOf(picture), current) })
  }
  const importLut = async ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const [chosen] = currentTarget.files ?? []
    // The file must be taken before this line, since clearing the value empties the input's file
    // list. Without the clearing, choosing the same file twice in a row would fire no second
    // change event.
    currentTarget.value = ''
    if (!chosen) return
    // Covers reading the file as well as parsing and storing it. Either failure ends in a log
    // entry and a notice with the file's name.
    try {
      importGradeLut(item.id, await chosen.text())
    } catch (error) {
      log.warn('A LUT could not be read', error)
      notices.error(translate('editor.colorPanel.importLutFailed', { name: chosen.name }), {
        description: errorText(error as Error),
      })
    }
  }

  // The file input at the end stays hidden; the import button opens it through the ref.
  return (
    <div
      className="quobrix-grade-toolbar"
      role="toolbar"
      aria-label={translate('editor.colorPanel.dockLabel')}
    >
      <IconButton
        variant="outline"
        icon={BalanceIcon}
        label={translate('editor.colorPanel.balance')}
        disabled={!isShown}
        onClick={balance}
      />
      <IconButton
        variant="outline"
        icon={CopyIcon}
        label={translate('timeline.contextMenu.copyGrade')}
        disabled={!hasGrade}
        onClick={() => copyClipGrade(item.id)}
      />
      <IconButton
        variant="outline"
        icon={PasteIcon}
        label={translate('timeline.contextMenu.pasteGrade')}
        disabled={!hasCopied}
        onClick={() => drawLater(() => pasteClipGrade(SelectionStore.getState().selectedItemIds))}
      />
      <IconButton
        variant="outline"
        icon={ImportIcon}
        label={translate('editor.colorPanel.importLut')}
        onClick={() => file.current?.click()}
      />
      <IconButton
        variant="outline"
        icon={ExportIcon}
        label={translate('timeline.contextMenu.exportGradeLut')}
        disabled={!hasGrade}
        onClick={() => exportClipGradeLut(item.id, translate)}
      />
      <IconButton
        variant="outline"
        icon={ResetIcon}
        label={translate('editor.colorPanel.clear')}
        disabled={!hasGrade}
        onClick={() => clearGrade(item.id)}
      />
      <input ref={file} type="file" accept=".cube" hidden onChange={importLut} />
    </div>
  )
}

/** Takes every colour effect off the clip; the others stay. */
function clearGrade(itemId: string): void {
  const { effectsHaveGrade } = GradeClipboardStore.getState()
  // Each effect is tested in a list of its own, so the answer concerns that effect alone. Those
  // kept stay in their order.
  const effects = effectsOf(itemId).filter((entry) => !effectsHaveGrade([entry]))
  setEffects('RESET_EFFECT', [{ itemId, effects }])
}

/** In place of the LUT that the clip has, if any. */
function importGradeLut(itemId: string, text: string): void {
  // Parsing comes before any change to the clip, so text that cannot be parsed leaves the old LUT
  // in place. The parameters start from the defaults, so a new import also resets the other
  // settings of an existing LUT effect.
  const params = { ...gpuEffectDefaults(lut.id), lut: encodeCubeLut(parseCubeLut(text)) }
  const effect = { type: 'gpu-effect' as const, gpuEffectType: lut.id, params }
  const known = effectsOf(itemId).find((entry) => entry.effect.gpuEffectType === lut.id)
  // An existing LUT effect is updated under its own id, so a second import does not stack another
  // one on the clip.
  if (known) updateEffect(itemId, known.id, { effect })
  else addEffect(itemId, effect)
}

function effectsOf(itemId: string) {
  // An unknown clip counts as one without effects.
  return ItemsStore.getState().itemById.get(itemId)?.effects ?? []
}
