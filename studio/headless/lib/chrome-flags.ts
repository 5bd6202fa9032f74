/**
 * WebGPU, HTML drawn into a canvas and a process for each sandboxed frame; on a machine without a graphics card the
 * software adapter draws.
 */
export function chromeLaunchArgs(options: { softwareGpu: boolean }): string[] {
  return [
    '--enable-unsafe-webgpu',
    '--enable-blink-features=CanvasDrawElement',
    '--enable-features=Vulkan,IsolateSandboxedIframes:grouping/per-document',
    // Without it a headless browser ignores the isolation, and a scene that hangs takes the page with it.
    '--site-per-process',
    `--disable-features=${[...AUTOMATION_DEFAULTS, ...SEARCH_IN_ADDRESS_BAR].join()}`,
    '--ignore-gpu-blocklist',
    ...(options.softwareGpu ? SOFTWARE_GPU : [`--use-angle=${graphicsLibrary()}`]),
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--no-first-run',
    '--autoplay-policy=no-user-gesture-required',
  ]
}

/** Of several flags that turn features off a browser reads the last alone: ours repeats what the library's names. */
const AUTOMATION_DEFAULTS = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'TcpPortRandomizationWin',
  'ThirdPartyStoragePartitioning',
]

/** For each window a browser loads three pages of its own, which take more work than ours until it shows. */
const SEARCH_IN_ADDRESS_BAR = ['WebUIOmniboxAimPopup', 'WebUIOmniboxFullPopup', 'WebUIOmniboxPopup']

/** Where software draws anyway, a 2D canvas is several times faster without the detour over the imitated card. */
export const CANVASES_ON_PROCESSOR = '--disable-accelerated-2d-canvas'

/** All of them are needed: without the Vulkan and ANGLE ones the first canvas texture kills the device. */
const SOFTWARE_GPU = [
  '--use-vulkan=swiftshader',
  '--use-angle=swiftshader',
  '--use-webgpu-adapter=swiftshader',
  // The processor paints pages faster without the detour over an imitated card.
  '--disable-gpu-rasterization',
  // Pictures come faster than software draws them: from here on the GPU process catches up before it takes more.
  '--vulkan-sync-cpu-memory-limit-mb=1024',
]

function graphicsLibrary(): string {
  if (process.platform === 'win32') return 'd3d11'
  return process.platform === 'darwin' ? 'metal' : 'vulkan'
}
