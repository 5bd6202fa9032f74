import { DotLottie } from '@lottiefiles/dotlottie-web'
import playerUrl from '@lottiefiles/dotlottie-web/dotlottie-player.wasm?url'
import { THUMBNAIL_QUALITY } from '@/storage/library/thumbnail-size'
import { withTimeout } from './media-probe'
import { encodeThumbnail } from './media-thumbnails'

const LONGEST_LOAD_MS = 12_000

// With an address of ours the player asks no server of its maker.
DotLottie.setWasmUrl(playerUrl)

/** The picture in the middle of the animation, as many begin and end with nothing. */
export async function renderLottieThumbnail(src: string, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  const player = new DotLottie({
    canvas,
    src,
    autoplay: false,
    renderConfig: { devicePixelRatio: 1, autoResize: false, freezeOnOffscreen: false },
  })
  try {
    const loading = new Promise<void>((resolve, reject) => {
      player.addEventListener('load', () => resolve())
      player.addEventListener('loadError', ({ error }) => reject(error))
    })
    await withTimeout(loading, LONGEST_LOAD_MS, 'Loading the animation')
    player.setFrame(Math.floor(player.totalFrames / 2))
    return await encodeThumbnail(canvas, THUMBNAIL_QUALITY)
  } finally {
    player.destroy()
  }
}
