/*
 * Picks a colour in an area of saturation and brightness, by sliders for hue and alpha, or from
 * the screen. The owner holds the colour as hex; the picker keeps its own hue, saturation, value
 * and alpha beside it, because hex loses the hue of a grey. Changes pass through `change`, which
 * stores the parts and tells the owner of a live change or a commit.
 */
import './color-picker.css'
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useState } from 'react'
import { clampUnit } from '@/base/clamp'
import { formatHexColor, parseHexColor, type RgbaUnit, type RgbUnit } from '@/base/color'
import { startPointerDrag } from '@/base/pointer-drag'
import { Button } from './button'
import { ColorDropper, isPreviewShown } from './color-dropper'
import { PipetteIcon } from './icons'
import { Slider } from './slider'
import { useTranslate } from './use-translate'

/** Hue in degrees, the others 0 to 1. */
interface Hsv {
  hue: number
  saturation: number
  value: number
}

/** Not every browser has it, nor do the DOM types. */
declare const EyeDropper: undefined | (new () => { open(): Promise<{ sRGBHex: string }> })

interface ColorPickerProps {
  /** `#rrggbb` or `#rrggbbaa`. */
  color: string
  allowAlpha: boolean
  onLiveChange(color: string): void
  onCommit(color: string): void
}

/**
 * Alpha is 0 to 1 as well; the slider shows it in percent.
 */
interface PickedColor extends Hsv {
  alpha: number
}

/**
 * Stops stand 60 degrees apart, and red closes the circle at both ends.
 */
const HUES = 'linear-gradient(to right, red, yellow, lime, cyan, blue, magenta, red)'
const KEY_STEP = 0.01

export function ColorPicker({ color, allowAlpha, onLiveChange, onCommit }: ColorPickerProps) {
  const translate = useTranslate()
  // Grey and black have no hue of their own, so the one that was picked is remembered.
  const [picked, setPicked] = useState(() => pickedColor(color))
  const [isDropping, setIsDropping] = useState(false)
  // While the owner's colour is the one picked here, the exact parts are kept: black picked at
  // half saturation leaves the thumb where it is. A colour from outside is converted anew.
  const current = toHex(picked) === color.toLowerCase() ? picked : pickedColor(color, picked)
  const hue = formatHexColor(hsvToRgb({ hue: current.hue, saturation: 1, value: 1 }))
  const opaque = formatHexColor(hsvToRgb(current))

  // Starts from `current` and not from `picked`, which may be out of date after a change from
  // outside.
  const change = (changes: Partial<PickedColor>, tell: (color: string) => void) => {
    const next = { ...current, ...changes }
    setPicked(next)
    tell(toHex(next))
  }

  const dragInArea = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    const area = event.currentTarget.getBoundingClientRect()
    // The handlers below belong to the render of the press, so `last` carries the newest colour to
    // the end, while `current` stays the one to go back to.
    let last = current
    const follow = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      const saturation = clampUnit((clientX - area.left) / area.width)
      // Screen y grows downwards, hence `1 -`. In an area of 200 by 100, the point 50 across and
      // 20 down gives saturation 0.25 and value 0.8.
      last = { ...current, saturation, value: 1 - clampUnit((clientY - area.top) / area.height) }
      change(last, onLiveChange)
    }
    startPointerDrag(event, {
      holder: event.currentTarget,
      move: follow,
      end: () => onCommit(toHex(last)),
      cancel: () => change(current, onLiveChange),
    })
    // The press counts as a first move, so a click without a drag picks a colour too.
    follow(event)
  }

  // A step is 0.01, or 0.1 with Shift, and is committed at once: Shift and ArrowLeft take
  // `#ff0000` to saturation 0.9.
  const moveInArea = (event: KeyboardEvent) => {
    const direction = AREA_KEYS[event.key]
    if (!direction) return
    event.preventDefault()
    const step = event.shiftKey ? KEY_STEP * 10 : KEY_STEP
    const saturation = clampUnit(current.saturation + direction[0] * step)
    change({ saturation, value: clampUnit(current.value + direction[1] * step) }, onCommit)
  }

  const take = (hex: string) => {
    setIsDropping(false)
    // A picked pixel has no alpha, so the present one stays: `#12ab9f` over a half-transparent
    // colour becomes `#12ab9f80`.
    change({ ...pickedColor(hex), alpha: current.alpha }, onCommit)
  }
  const pickFromScreen = async () => {
    // Also reached by a press beside the pictures, when the page's own dropper is still open.
    setIsDropping(false)
    if (typeof EyeDropper === 'undefined') return
    // `open()` rejects when the user cancels; that counts as no choice and changes nothing.
    const choice = await new EyeDropper().open().catch(() => null)
    if (choice) take(choice.sRGBHex)
  }

  const areaLabel = translate('colorPicker.area')
  const percent = (share: number) => Math.round(share * 100)
  // The area has two values but a slider role has room for one, so the value text names both.
  // While a preview is shown the button starts the page's own dropper, else the browser's.
  return (
    <div data-slot="color-picker" style={{ '--hue': hue, '--thumb': opaque } as CSSProperties}>
      <div
        data-slot="color-area"
        role="slider"
        tabIndex={0}
        aria-label={areaLabel}
        aria-valuenow={percent(current.saturation)}
        aria-valuetext={`${percent(current.saturation)} %, ${percent(current.value)} %`}
        onPointerDown={dragInArea}
        onKeyDown={moveInArea}
      >
        <span
          data-slot="color-area-thumb"
          style={{ left: `${current.saturation * 100}%`, top: `${(1 - current.value) * 100}%` }}
        />
      </div>
      <div data-slot="color-picker-sliders">
        <div>
          <Slider
            label={translate('colorPicker.hue')}
            style={{ '--track': HUES, '--thumb': hue } as CSSProperties}
            max={359}
            value={current.hue}
            onLiveChange={(next) => change({ hue: next }, onLiveChange)}
            onCommit={(next) => change({ hue: next }, onCommit)}
          />
          {allowAlpha && (
            <Slider
              label={translate('colorPicker.opacity')}
              style={{ '--track': alphaTrack(opaque) } as CSSProperties}
              value={percent(current.alpha)}
              onLiveChange={(next) => change({ alpha: next / 100 }, onLiveChange)}
              onCommit={(next) => change({ alpha: next / 100 }, onCommit)}
            />
          )}
        </div>
        {(typeof EyeDropper !== 'undefined' || isPreviewShown()) && (
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={translate('colorPicker.eyedropper')}
            onClick={() => (isPreviewShown() ? setIsDropping(true) : pickFromScreen())}
          >
            <PipetteIcon />
          </Button>
        )}
        {isDropping && (
          <ColorDropper onPick={take} onMiss={pickFromScreen} onCancel={() => setIsDropping(false)} />
        )}
      </div>
    </div>
  )
}

const AREA_KEYS: Record<string, readonly [saturation: number, value: number] | undefined> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
}

function pickedColor(color: string, before?: PickedColor): PickedColor {
  // Text that can't be parsed counts as opaque black.
  const rgba: RgbaUnit = parseHexColor(color) ?? [0, 0, 0, 1]
  const hsv = rgbToHsv(rgba)
  // Grey has saturation 0 and would put the hue at 0; the earlier hue keeps the slider from
  // jumping to red.
  const hue = hsv.saturation === 0 && before ? before.hue : hsv.hue
  return { ...hsv, hue, alpha: rgba[3] }
}

function toHex(color: PickedColor): string {
  return formatHexColor([...hsvToRgb(color), color.alpha])
}

function alphaTrack(color: string): string {
  // The first layer lies on top: the colour fades in over a chequered ground of 4px squares.
  return `linear-gradient(to right, transparent, ${color}), repeating-conic-gradient(#999 0 25%, #fff 0 50%) 0 0 / 8px 8px`
}

/**
 * For (0.2, 0.4, 0.6) the value is 0.6 and the chroma 0.4. Blue is largest, so the sixth is (0.2 -
 * 0.4) / 0.4 + 4 = 3.5, which is 210 degrees, with saturation 2/3.
 */
function rgbToHsv([red, green, blue]: readonly [number, number, number, ...number[]]): Hsv {
  const value = Math.max(red, green, blue)
  const chroma = value - Math.min(red, green, blue)
  // Also covers black, so neither division below meets a zero.
  if (chroma === 0) return { hue: 0, saturation: 0, value }
  const sixth =
    value === red
      ? (green - blue) / chroma
      : value === green
        ? (blue - red) / chroma + 2
        : (red - green) / chroma + 4
  // Between magenta and red the sixth is negative: -0.5 gives -30, which turns into 330.
  return { hue: (sixth * 60 + 360) % 360, saturation: chroma / value, value }
}

/**
 * Each channel is the value less a share of the chroma that depends on the hue. Hue 210,
 * saturation 2/3 and value 0.6 put the channels at places 2.5, 0.5 and 4.5, with shares 1, 0.5 and
 * 0: (0.2, 0.4, 0.6).
 */
function hsvToRgb({ hue, saturation, value }: Hsv): RgbUnit {
  const channel = (offset: number) => {
    const place = (offset + hue / 60) % 6
    return value - value * saturation * Math.max(0, Math.min(place, 4 - place, 1))
  }
  return [channel(5), channel(3), channel(1)]
}
