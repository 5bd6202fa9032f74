/*
 * Starts the loader's worker code inside a module worker. Loading the decoder takes time, and
 * messages that arrive meanwhile would find no listener; they are collected and dispatched again,
 * in order, once BasisWorker has run.
 */
import { KTX2Loader } from 'three/addons/loaders/KTX2Loader.js'
import { loadPlainScript } from '@/assets/plain-script'

/** The engine's own worker, which expects its tables and the decoder as globals. */
interface TranscoderSource {
  EngineFormat: object
  EngineType: object
  TranscoderFormat: object
  BasisFormat: object
  BasisWorker(): void
}

const { EngineFormat, EngineType, TranscoderFormat, BasisFormat, BasisWorker } =
  KTX2Loader as unknown as TranscoderSource

const early: unknown[] = []
const keep = ({ data }: MessageEvent) => early.push(data)
globalThis.addEventListener('message', keep)
const BASIS = await loadPlainScript(() => import('three/addons/libs/basis/basis_transcoder.js'))
// No await follows, so no message can slip in between this line and the replay.
globalThis.removeEventListener('message', keep)
Object.assign(globalThis, {
  BASIS,
  _EngineFormat: EngineFormat,
  _EngineType: EngineType,
  _TranscoderFormat: TranscoderFormat,
  _BasisFormat: BasisFormat,
})
BasisWorker()
for (const data of early) globalThis.dispatchEvent(new MessageEvent('message', { data }))
