import type {
  BorrowedHeapCharPointer,
  EvalDetectModule,
  EvalFlags,
  HostRefId,
  IntrinsicsFlags,
  JSValueConstPointer,
  JSValueConstPointerPointer,
  JSValuePointer,
  OwnedHeapCharPointer,
  QuickJSEmscriptenModule,
} from '@jitl/quickjs-ffi-types'
import startQuickJs from '@jitl/quickjs-wasmfile-release-sync/emscripten-module'
import { QuickJSFFI } from '@jitl/quickjs-wasmfile-release-sync/ffi'
import quickJsUrl from '@jitl/quickjs-wasmfile-release-sync/wasm?url'
import { MOST_STEPS, meterMachineCode, STACK_EXPORT, STEPS_EXPORT } from './expression-metering'
