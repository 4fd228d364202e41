/**
 * The cases of ICU Outreach, one a line: number, days ago and time, author, priority, subject; then, where
 * given, the claimer, the patient and a label.
 */
export const workList = `
103 2 13:05 Owen NORMAL | Home ventilation: who trains the family? | | Bram Osei |
104 2 14:44 Leila NORMAL | Bed 2: family asks for an interpreter | Mateo | Ilir Hoxha | Interpreter needed
106 2 17:20 Grace NORMAL | Step-down from bed 9: feeding plan and weights | | Noel Abara | Dietitian
107 1 9:05 Hana NORMAL | Arterial line training, two places left | Tom | | Teaching
109 1 14:15 Joseph NORMAL | Tracheostomy: first tube change | Amelia | Viktor Hale | ENT
110 1 18:32 Priya HIGH | Ward 7B bed 3: two rapid response calls today | Amelia | Paul Renshaw | Family meeting
111 1 21:40 Samir NORMAL | Weekend follow-up list for stepped-down patients | Joseph | |
112 0 4:03 Mei NORMAL | Epidural top-up before physio, ward 5C | | Lorna Beddoe | Pain round
113 0 5:11 Siobhan HIGH | Referral: DKA, bicarbonate 9, coming by road | Priya | Aaron Speight | Bed booked
114 0 6:20 Tom NORMAL | High-flow oxygen on 7B: wean overnight? | Amelia | Gordon Blythe |
115 0 7:04 Owen NORMAL | Step-down from bed 6: tracheostomy plan | | Viktor Hale | ENT
116 0 7:12 Grace HIGH | Birth centre: 1.4 L loss, lactate 3.1 | Amelia | Tamsin Oyelaran | Bloods
117 0 7:36 Joseph HIGH | Ward 2B: new confusion, early warning score 7 | Tom | Sheila Amory | Sepsis
122 0 8:02 Mei NORMAL | Ward 4A: central line will not draw back | Mateo | Oskar Lindahl | Lines
123 0 8:17 Hana URGENT | Theatre 3 recovery: pressure 74 systolic after 1 L | | Carmel Dority | Sepsis
124 0 8:24 Leila HIGH | 5C bed 4: potassium 6.1, peaked T waves | | Ines Valdoro |
`
  .trim()
  .split('\n')
  .map((line) => {
    // Only the bar separates cells, so a subject may hold colons and commas but no bar, and a
    // sixth cell would be dropped. An empty cell must be written out if another follows: nobody
    // has claimed case 106, and its blank third cell keeps the patient in fourth place. Cells
    // missing at the end become empty texts, like the label of 103.
    const [head = '', subject = '', claimed = '', patient = '', label = ''] = line
      .split('|')
      .map((cell) => cell.trim())
    // Needs exactly one space between the five words, since two in a row would give an empty word
    // and shift the rest. From '104 2 14:44 Leila NORMAL' come the id 104 and two days ago.
    const [id = '', daysAgo = '', time = '', author = '', priority = ''] = head.split(' ')
    // Number turns an empty text into 0 and other words into NaN, without an error.
    return {
      id: Number(id),
      daysAgo: Number(daysAgo),
      time,
      author,
      priority,
      subject,
      claimed,
      patient,
      label,
    }
  })
