import { wardTalk } from './ward-talk'

export interface SeedConversation {
  /** The name in `group:ward-7b`. */
  name: string
  label?: string
  /** First names of the members besides Amelia, in the order of the list. */
  people: string
  /** One message a line, as in `ward-talk.ts`. */
  talk: string
  /**
   * Until when members have read this morning, by first name. The others have read until 6:30 AM or their own
   * last message.
   */
  read?: Record<string, string>
  pinned?: boolean
  /** Amelia's state in the conversation, if she is not an ordinary member. */
  mine?: 'archived' | 'invited' | 'removed'
  /** The first name of the member who locked the conversation. */
  lockedBy?: string
}

/** Amelia's conversations, newest first. */
export const conversations: SeedConversation[] = [
  {
    name: 'ward-7b',
    label: 'Ward 7B Respiratory',
    people: 'Tom Priya Mei Samir Grace',
    talk: wardTalk,
    read: { Priya: '8:03', Tom: '8:27', Amelia: '8:27' },
    pinned: true,
  },
  {
    name: 'leila',
    people: 'Leila',
    pinned: true,
    talk: `
11 10:12 Leila Your man in bed 17 has a creatinine of 214, up from 130. Contrast?
11 10:20 Amelia Two days ago, yes. And he drinks like a sparrow.
11 10:24 Leila Fluids and no more ibuprofen. I will look at him after lunch.
8 16:45 Leila Bed 17 is down to 150. My work here is done.
8 16:47 Amelia {emoji:thumbs-up}
4 12:31 Amelia Can a patient on dialysis have a walk test on a Tuesday?
4 12:40 Leila On a Wednesday. On Tuesdays they can hardly walk to the car.
0 7:05 Leila Ines Valdoro, 5C bed 4: potassium 6.1 on the 6:40 bloods. ECG is normal.
0 7:06 Leila Ramipril and spironolactone held.
0 7:08 Leila [case Amelia:1]
0 7:15 Amelia Insulin and dextrose running. Next bloods at 8:10.
0 7:40 Leila [call 4:12]
0 8:24 Leila Potassium back at 5.9, repeat sent
`,
    read: { Leila: '7:16' },
  },
  {
    name: 'night-handover',
    label: 'Night handover',
    people: 'Joseph Hana Owen',
    pinned: true,
    talk: `
6 7:28 Joseph Ward 5C: two falls, no fractures. 7B: bed 24 on 6 L from 3 AM, film is done.
6 7:33 Amelia Thanks, seeing bed 24 first.
5 7:30 Joseph One MET call at 1:40, bed 9 in 4A, vasovagal. Everybody else slept.
3 7:32 Joseph Three new from ED, all stable. Bed 7 needs a repeat troponin at 9.
3 7:35 Owen I have the wound in 6D, leave that one for me.
1 7:29 Joseph Bay 3 is noisy, one delirium, one who thinks that he is in charge of him.
1 7:34 Hana The first chair is free from 10 today if anyone needs an early slot.
0 7:28 Joseph Bed 12 in 7B kept us busy: 4 L now, gas at 7:55. Priya knows.
0 7:31 Joseph Bay 3 settled after 2, obs four-hourly. Nothing else to hand over.
`,
  },
  {
    name: 'hana',
    people: 'Hana',
    talk: `
5 13:10 Hana Is the discharge letter for chair 2 with you? The clinic keeps asking.
5 13:22 Amelia With me, not forgotten, not written.
0 6:55 Hana They asked again.
0 7:12 Amelia Discharge letter is signed
`,
  },
  {
    name: 'dialysis-tuesday',
    label: 'Dialysis Tuesday list',
    people: 'Hana Leila Joseph',
    talk: `
7 6:50 Hana Six chairs, six patients. Chair 5 needs an interpreter, she is booked for 8.
7 7:10 Leila Chair 2 goes to 3 hours, he cramped on Saturday.
7 14:25 Hana All off, nobody fainted.
0 6:41 Leila Ines Valdoro may need an extra slot today. I will know at 8:30.
0 6:58 Hana Chair 4 is free from 1 o’clock
`,
  },
  {
    name: 'owen',
    people: 'Owen',
    pinned: true,
    talk: `
9 9:02 Amelia May I send you a leg? Bed 20, the ulcer looks worse than its letter.
9 9:15 Owen Send me the leg. Bring the rest of the patient too.
9 11:40 Owen Seen. Compression after the duplex, not before.
2 15:18 Owen Your leg is granulating nicely.
1 14:05 Owen Clinic has moved to room 6
`,
  },
  {
    name: 'palliative-link',
    label: 'Palliative link',
    people: 'Grace Owen Leila',
    talk: `
5 16:31 Amelia Bed 18 on 7B has decided against dialysis. She would like to stay on the ward with us.
5 16:44 Leila I talked to her for an hour. She is clear, and so is her family.
4 9:35 Grace Syringe driver: morphine 10 mg and midazolam 10 mg over 24 hours. Compatible.
3 17:20 Owen No more dressings unless she asks. They only hurt.
1 11:02 Grace Driver runs out tonight, does it stay the same?
1 11:30 Amelia Syringe driver renewed until Thursday
`,
  },
  {
    name: 'joseph',
    people: 'Joseph',
    talk: `
10 22:14 Joseph Are you still up? Bed 16, sats 84 %, silent chest on the left.
10 22:16 Amelia Film now, and have a drain ready. Ring me.
10 22:51 Joseph Plug. Mei's suction trick worked, 95 % on 2 L.
1 9:12 Amelia Did you reach the family of bed 8?
1 9:45 Joseph Family updated, they will ring at 6
`,
  },
  {
    name: 'samir',
    people: 'Samir',
    talk: `
12 12:33 Samir Nice drain.
12 12:34 Amelia {emoji:thumbs-up}
6 10:05 Amelia Could you look at bed 13 again? The report says no effusion, my needle says 400 mL.
6 10:21 Samir Your needle is right. Addendum is in, sorry.
2 13:50 Samir Bed 12 for a CT tomorrow, is contrast all right?
2 13:58 Amelia Contrast is fine, eGFR 71
`,
  },
  {
    name: 'grace',
    people: 'Grace',
    talk: `
8 11:20 Grace Bed 26 takes St John's wort. That explains the tacrolimus level.
8 11:24 Amelia You are worth your weight in tacrolimus.
2 12:20 Amelia Bed 3 can change to tablets. Apixaban from tomorrow morning?
2 12:41 Grace Apixaban is charted from tomorrow, last enoxaparin tonight
`,
  },
  {
    name: 'pharmacy-on-call',
    label: 'Pharmacy on call',
    people: 'Grace Tom Samir',
    talk: `
6 18:05 Tom Out of 500 mL saline on 7B. Who has the key to the store?
6 18:12 Grace I do. Two boxes are on the way up.
4 16:58 Grace Meropenem is short until Saturday. Ring me before the second dose.
2 9:05 Grace Meropenem stock is back
`,
  },
  {
    name: 'tom',
    people: 'Tom',
    talk: `
9 16:20 Tom Can you talk to the son of bed 10? He listens to people with a stethoscope.
9 17:02 Amelia Done. He would like a printed plan, with times.
3 11:15 Tom Friday 12:30, farewell for Gareth's knee. He gets a new one.
3 11:17 Amelia I am bringing the cake.
`,
  },
  {
    name: 'bronchoscopy-list',
    label: 'Bronchoscopy list',
    people: 'Bridget Kwame Anh',
    talk: `
10 8:02 Bridget Three today: 9:00, 10:15 and 11:30. The second is on clopidogrel.
10 8:10 Amelia Then washings only, no biopsies.
3 8:01 Bridget Two today. Anh holds the scope for the first one.
3 8:05 Anh I have been practising on the teapot.
3 12:20 Kwame All awake, all breathing. Theatre is yours again on Friday.
`,
  },
  {
    name: 'mateo',
    people: 'Mateo',
    talk: `
7 16:20 Mateo Your bronchial artery is in bed 6 with us. Stable, 1 unit.
7 16:22 Amelia Thank you. I owe you a coffee.
6 9:30 Mateo Extubated at 8. He wants cake.
3 9:10 Mateo Sending him back at 10. You still owe me the coffee.
`,
  },
  {
    name: 'sleep-studies',
    label: 'Sleep studies',
    people: 'Bridget Chloe Isabel',
    talk: `
6 11:40 Bridget Nothing before Friday, both rooms are taken.
4 10:02 Chloe 7B bed 3 is booked for Friday at 8 PM. He brings his own mask.
4 10:30 Amelia He has three. None of them fits.
`,
  },
  {
    name: 'yuki',
    people: 'Yuki',
    talk: `
4 8:50 Yuki Your outpatient at 9:20 says that she is claustrophobic. Was there a plan?
4 8:53 Amelia Lorazepam 1 mg, and somebody who drives her home.
4 10:05 Yuki She fell asleep in the tunnel.
`,
  },
  {
    name: 'ada',
    people: 'Ada',
    mine: 'invited',
    talk: `
4 8:05 Ada Dear Dr. Forde, I am the GP of Harold Finchley. May I ask you about his home oxygen?
`,
  },
  {
    name: 'discharge-round',
    label: 'Discharge round',
    people: 'Naomi Ravi Gareth Tom',
    talk: `
8 9:00 Naomi Today: beds 2, 9, 21 and 27. Bed 9 has stairs and no lift.
8 9:12 Ravi I can do a home visit with bed 9 on Monday.
5 9:01 Naomi Bed 27 went home yesterday and is happy. He says hello to the night shift.
5 9:20 Gareth Letters for 2 and 21 are in the post.
`,
  },
  {
    name: 'rajesh',
    people: 'Rajesh',
    lockedBy: 'Rajesh',
    talk: `
6 14:30 Amelia Echo for bed 5 before he leaves ICU?
6 14:41 Rajesh Booked for 4 PM. I am on leave from tomorrow, please ask the cardiology registrar.
`,
  },
  {
    name: 'ingrid',
    people: 'Ingrid',
    talk: `
7 19:05 Ingrid That was well run this afternoon. Would you teach it to the interns?
7 19:30 Amelia Gladly. Week 13, if the roster lets me.
`,
  },
  {
    name: 'airway-teaching',
    label: 'Airway teaching',
    people: 'Kwame Anh Callum Dmitri',
    talk: `
12 13:00 Kwame Thursdays at 1, simulation room. Bring your own questions.
7 13:58 Anh Can we do tracheostomies next?
7 14:00 Kwame We can do tracheostomies next.
`,
  },
  {
    name: 'sepsis-audit',
    label: 'Sepsis audit',
    people: 'Wei Siobhan Elena',
    mine: 'removed',
    talk: `
9 10:30 Wei Time to first dose is 52 minutes, target is 60. Door to cultures is another story.
9 10:45 Amelia My part of the data is in the table. I am done here, good luck with the rest.
`,
  },
  {
    name: 'victor',
    people: 'Victor',
    talk: `
13 16:00 Victor Last day. The clinic keys are in the top drawer. Look after 7B.
13 16:12 Amelia We will. Enjoy the boat.
`,
  },
  {
    name: 'journal-club',
    label: 'Journal club',
    people: 'Priya Samir Bridget',
    mine: 'archived',
    talk: `
13 12:40 Priya Oxygen targets in COPD, once more. Who presents?
13 12:55 Bridget I do. Fifteen minutes and one slide.
`,
  },
]

export const notes = `
6 21:10 Amelia Teaching for the interns: haemoptysis. Good lung up, then think.
2 18:02 Amelia Ask Grace about the doxycycline and milk thing.
1 18:20 Amelia Coffee for Mateo!
`

/** The chats of the teams, by the name of the team. */
export const teamTalk: Record<string, string> = {
  'icu-outreach': `
9 7:30 Dmitri Night: four calls, two to ICU. 5C bed 12 stays on our list.
8 13:15 Dmitri New escalation criteria are in the files. Respiratory rate 25 is now yellow, not white.
6 7:31 Aroha Night: one call, 4A. She was asleep and not amused.
4 19:40 Ingrid Two beds in ICU, none in HDU. Call me before you promise one.
1 22:41 Aroha Is this line where it should be? Film is in the files.
1 22:50 Mateo 2 cm back, then yes.
0 7:33 Aroha Night: three calls, all stayed on their wards. 7B bed 12 is the one to watch.
0 8:05 Dmitri 7B bed 12: going up with the NIV trolley. ICU bed 4 is held for him.
`,
  respiratory: `
10 16:10 Tom Consults go through the case list from Monday, no more sticky notes.
9 9:05 Bridget The clinic has 14 on Tuesday. Two of them twice.
5 10:15 Luca Who has the second capnograph? It was last seen in the tutorial room.
5 10:31 Zainab In bay B, under a blanket, keeping warm.
2 11:45 Mei Spirometer is calibrated, use it.
1 16:05 Amelia Anh and Callum start with us on Monday. Please be as kind as you were to me.
`,
  pharmacy: `
7 8:15 Sofia Fridge alarm in the dispensary at 3 AM, stock was moved in time.
5 9:10 Grace Pantoprazole IV: none until Thursday.
2 9:01 Arjun Meropenem is in. 40 vials.
`,
  'palliative-care': `
5 16:50 Fiona New on 7B, bed 18. I see her tomorrow at 9.
1 10:40 Naomi Her sister arrives tonight. Gareth has the key for the relatives' room.
`,
  renal: `
6 8:20 Leila Water plant service on Sunday, no chairs from 6 AM to noon.
0 6:45 Mariana Chair 2 has a temperature of 39.2. Cultures are taken.
`,
  'wound-clinic': `
1 13:58 Owen We have moved to room 6. The good lamp came along.
`,
  'discharge-planning': `
1 14:40 Naomi 7B bed 9: transport is asked for, second floor, oxygen.
1 16:35 Ravi Stair chair is in the van.
`,
  'ct-and-mr-booking': `
3 8:10 Olivia Scanner 2 is in service until tomorrow noon. Urgent ones go to scanner 1.
1 12:40 Yuki Scanner 2 is back.
`,
}
