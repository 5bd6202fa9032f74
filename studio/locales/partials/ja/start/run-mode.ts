/**
 * Japanese text for how much the assistant may do unasked: confirm each step, get a plan approved,
 * or run through. Full access widens the automatic mode to deletions without asking, yet paid work
 * still asks. Several strings repeat that promise, so they must change together.
 */
export default {
  runMode: {
    label: '実行モード：{{mode}}',
    heading: '実行方法',
    ask: '確認',
    askDescription: '編集、読み込み、クレジットの使用のたびに確認します。',
    plan: 'プラン',
    planDescription: '必要なクレジットとともにプランを示し、承認されてから制作します。',
    auto: '自動',
    autoDescription:
      '最後まで自動で実行します。編集は取り消せます。ファイルの削除や上書きの前には確認します。',
    autoFullAccessDescription:
      'フルアクセスで最後まで自動で実行します。エージェント自身のツールは、削除も含めて確認なしで動きます。',
    footer: '有料の処理では必ず確認します。フルアクセスは「設定 › エージェント」にあります。',
    fullAccess: 'フルアクセス',
    fullAccessSettingDescription:
      '自動モードでは、エージェント自身のツールが削除も含めて確認なしで動きます。ファイルに直接加えた変更は取り消せません。有料の処理では確認します。',
    fullAccessConfirmTitle: 'フルアクセスをオンにしますか？',
    fullAccessConfirmDescription:
      'エージェントは、コマンドの実行、ファイルの変更や削除、ネットワークや接続済みサービスの利用を、あなたのアカウントで確認なしに行えるようになります。ファイルに直接加えた変更は、タイムラインの取り消しでは元に戻せません。有料の処理では確認します。',
    keepFullAccess: '新しいチャットでも使う',
    fullAccessConfirm: 'フルアクセスをオンにする',
    cancel: 'キャンセル',
    approveAndBuild: '承認して制作',
  },
}
