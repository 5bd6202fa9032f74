/**
 * Japanese text asking consent to send usage data, and for reporting a problem. The descriptions
 * state what is sent and what is left out, so a change to the collected data has to be reflected
 * here too.
 */
export default {
  privacy: {
    prompt: {
      title: 'Quobrix Studioの改善にご協力いただけますか？',
      description:
        '許可すると、次の情報が開発元に送信されます。メディア、プロジェクト、入力した内容が送信されることはありません。',
      notNow: '今はしない',
      allowAll: '許可',
    },
    errors: 'エラーレポート',
    errorsDescription: 'プログラムのどこで何が起きたか。ファイル名やアドレスは含みません。',
    agent: 'アシスタントの品質',
    agentDescription: 'アシスタントが使ったツールと、うまく動いたかどうか。',
    usage: '使用状況',
    usageDescription: '使われている機能とその動作速度。',
    report: {
      send: 'レポートを送信',
      title: '問題を報告',
      description: 'レポートには失敗したリクエストの手順が含まれます。ファイル名や人名は含まれません。',
      note: '何が起きましたか？',
      withMessages: '会話の内容を含める',
      sent: 'ありがとうございます。レポートを送信しました。',
      failed: 'レポートを送信できませんでした',
    },
  },
}
