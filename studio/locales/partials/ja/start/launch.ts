/**
 * Japanese text for opening the editor once it is ready.
 */
export default {
  launch: {
    editorReady: 'エディターの準備ができました',
    open: '開く',
    openTitle: '今すぐエディターを開く',
    foldAssistant: 'アシスタントをたたむ',
  },
}
