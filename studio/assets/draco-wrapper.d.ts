/**
 * Lets the untyped wrapper script be imported; its exports are `any`.
 */
declare module 'three/addons/libs/draco/gltf/draco_wasm_wrapper.js'
