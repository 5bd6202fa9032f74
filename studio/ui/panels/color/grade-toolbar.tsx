import { ClipboardPaste, Copy, Download, FolderOpen, RotateCcw, WandSparkles } from 'lucide'
import { type ChangeEvent, useRef } from 'react'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { colorWheels } from '@/effects/color/color-wheels'
import { GradeClipboardStore } from '@/effects/color/grade-clipboard'
import { exportClipGradeLut } from '@/media/export/grade-lut'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { autoBalanceGrade } from './auto-balance'
import { clearGrade, importGradeLut } from './grade-commands'
import { commitGrade, readGradeNumber, useGradeEffect } from './grade-effect'
import './grade-toolbar.css'
import { pixelsOf, sampleShownPicture } from './shown-picture'
import { useIsUnderPlayhead } from './under-playhead'

const BalanceIcon = createIcon(WandSparkles, 'BalanceIcon')
const CopyIcon = createIcon(Copy, 'CopyIcon')
const PasteIcon = createIcon(ClipboardPaste, 'PasteIcon')
const ImportIcon = createIcon(FolderOpen, 'ImportIcon')
const ExportIcon = createIcon(Download, 'ExportIcon')
const ResetIcon = createIcon(RotateCcw, 'ResetIcon')

const log = createLogger('ColorGrade')

export function GradeToolbar({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const wheels = useGradeEffect(item, colorWheels.id)
  const hasCopied = useStore(GradeClipboardStore, (state) => state.grade !== null)
  const file = useRef<HTMLInputElement>(null)
  const { copyClipGrade, pasteClipGrade, hasClipGrade } = GradeClipboardStore.getState()
  const hasGrade = hasClipGrade(item)
  const isShown = useIsUnderPlayhead(item)

  const balance = async () => {
    const picture = await sampleShownPicture()
    if (!picture) return
    const read = (param: string) => readGradeNumber(wheels, param)
    const current = {
      lift: read('lift'),
      gain: read('gain'),
      temperature: read('temperature'),
      tint: read('tint'),
    }
    commitGrade(wheels, { ...autoBalanceGrade(pixelsOf(picture), current) })
  }
  const importLut = async ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const [chosen] = currentTarget.files ?? []
    currentTarget.value = ''
    if (!chosen) return
    try {
      importGradeLut(item.id, await chosen.text())
    } catch (error) {
      log.warn('A LUT could not be read', error)
      notices.error(translate('editor.colorPanel.importLutFailed', { name: chosen.name }), {
        description: (error as Error).message,
      })
    }
  }

  return (
    <div
      className="quobrix-grade-toolbar"
      role="toolbar"
      aria-label={translate('editor.colorPanel.dockLabel')}
    >
      <ToolbarButton
        icon={BalanceIcon}
        label={translate('editor.colorPanel.balance')}
        disabled={!isShown}
        onClick={balance}
      />
      <ToolbarButton
        icon={CopyIcon}
        label={translate('timeline.contextMenu.copyGrade')}
        disabled={!hasGrade}
        onClick={() => copyClipGrade(item.id)}
      />
      <ToolbarButton
        icon={PasteIcon}
        label={translate('timeline.contextMenu.pasteGrade')}
        disabled={!hasCopied}
        onClick={() => pasteClipGrade(SelectionStore.getState().selectedItemIds)}
      />
      <ToolbarButton
        icon={ImportIcon}
        label={translate('editor.colorPanel.importLut')}
        onClick={() => file.current?.click()}
      />
      <ToolbarButton
        icon={ExportIcon}
        label={translate('timeline.contextMenu.exportGradeLut')}
        disabled={!hasGrade}
        onClick={() => exportClipGradeLut(item.id, translate)}
      />
      <ToolbarButton
        icon={ResetIcon}
        label={translate('editor.colorPanel.clear')}
        disabled={!hasGrade}
        onClick={() => clearGrade(item.id)}
      />
      <input ref={file} type="file" accept=".cube" hidden onChange={importLut} />
    </div>
  )
}

interface ToolbarButtonProps {
  icon: IconComponent
  label: string
  disabled?: boolean
  onClick(): void
}

function ToolbarButton({ icon: Icon, label, disabled, onClick }: ToolbarButtonProps) {
  return (
    <Button
      variant="outline"
      size="icon-xs"
      aria-label={label}
      data-tooltip={label}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon />
    </Button>
  )
}
