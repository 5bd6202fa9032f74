/**
 * Japanese text for importing 3D models, playing their animation and adjusting their material.
 */
export const media = { type: { model: '3Dモデル' } }

/**
 * modelHint tells the user to select a .gltf together with its related files, while a .glb is
 * enough alone. morphHint states the precedence: keyframed weights override the clip's motion.
 */
export const scene3d = {
  create: {
    model: '3Dモデル…',
    modelHint:
      '.glbファイル、または関連ファイルと一緒に選択した.gltfファイルです。いちばん上の新しいトラックに配置され、ライトを追加するまではスタジオライトで照らされます。',
  },
  model: {
    title: '3Dモデル',
    summary: '{{file}} · {{triangles}}ポリゴン',
    missing: 'モデルのファイルがライブラリにありません。',
    clip: 'アニメーション',
    loop: 'ループ',
    loops: { loop: '繰り返し', once: '1回だけ再生', pingpong: '往復' },
    pivot: 'ピボット',
    pivots: {
      'bounds-center': '中央',
      'bounds-bottom': '底面',
      origin: 'モデルの原点',
    },
    baseColor: 'ベースカラー',
    metalness: '金属度',
    roughness: '粗さ',
    emissiveIntensity: '発光',
    screen: 'スクリーン',
    noScreen: 'なし',
    morphHint: 'ウェイトにキーフレームを設定すると、クリップの動きより優先されます。',
  },
}

export default { media, scene3d }
