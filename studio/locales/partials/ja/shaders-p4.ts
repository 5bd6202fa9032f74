/**
 * Japanese text for shaders built from several render passes. The hint states the rule: passes run
 * in order, a later one reads an earlier result through pass_<name>(uv), and the last becomes the
 * layer.
 */
export const shaderEditor = {
  passes: {
    title: 'レンダーパス',
    hint: '各パスは上のコード内の関数です。順番に実行され、後のパスは前のパスの結果をpass_<name>(uv)で読み取ります。最後のパスがレイヤーになります。',
    result: '結果',
    kindLabel: '種類',
    kind: { fragment: 'フラグメント', compute: 'コンピュート' },
    scaleLabel: 'サイズ',
    scaleFull: 'フル',
    scaleHalf: '1/2',
    scaleQuarter: '1/4',
    regionWidth: '領域の幅',
    regionHeight: '領域の高さ',
    showCode: 'コードを表示',
    add: { fragment: 'フラグメントパスを追加', compute: 'コンピュートパスを追加' },
    reorder: 'パス{{index}}を移動',
    remove: 'パス{{index}}を削除',
  },
}

export default { shaderEditor }
