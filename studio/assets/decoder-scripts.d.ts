/**
 * Lets TypeScript accept imports of two decoder scripts without types.
 */
declare module 'three/addons/libs/draco/gltf/draco_wasm_wrapper.js'
declare module 'three/addons/libs/basis/basis_transcoder.js'
