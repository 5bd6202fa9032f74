/** WebGPU and HTML drawn into a canvas; on a machine without a graphics card the software adapter draws. */
export function chromeLaunchArgs(options: { softwareGpu: boolean }): string[] {
  return [
    '--enable-unsafe-webgpu',
    '--enable-blink-features=CanvasDrawElement',
    '--ignore-gpu-blocklist',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--no-first-run',
    '--autoplay-policy=no-user-gesture-required',
    ...(options.softwareGpu ? SOFTWARE_GPU : []),
  ]
}

/** All of them are needed: without the Vulkan and ANGLE ones the first canvas texture kills the device. */
const SOFTWARE_GPU = [
  '--enable-features=Vulkan',
  '--use-vulkan=swiftshader',
  '--use-angle=swiftshader',
  '--use-webgpu-adapter=swiftshader',
]
