/**
 * Two weeks of the conversation "Ward 7B Respiratory", one message a line: days ago, time, author, text.
 * "@Tom" is a mention; `message-seed.ts` reads what is in brackets before a text.
 */
export const wardTalk = `
13 7:46 Tom Morning all. 27 of 28 beds are full, bed 14 is kept for the transfer from Northside.
13 7:51 Tom Short one nurse until 11. Please batch your non-urgent jobs.
13 8:05 Priya Bed 3 has a new oxygen requirement, 2 L since 5 AM. Afebrile. Film ordered.
13 8:09 Amelia Thanks. Calves? He came off enoxaparin for the drain on Friday.
13 8:14 Priya [re 8:09] Left one is 3 cm bigger. Booking a CTPA.
13 9:40 Samir Bed 3: segmental PE right lower lobe, no strain. Report is in.
13 9:42 Amelia Thank you for the speed. @Grace therapeutic dose please, 84 kg, eGFR 66.
13 9:55 Grace Enoxaparin 80 mg twice daily is charted. First dose can go now.
13 14:20 Mei Bed 21 managed the stairs. From my side she can go tomorrow.
12 7:48 Tom Morning. Two going home, three waiting in ED.
12 8:31 Mei Bed 8 cannot clear his secretions, I would like to start hypertonic saline.
12 8:36 Amelia Yes, 4 mL of 6 % twice daily, with salbutamol first. Charting it now.
12 11:15 Priya Transfer is here, bed 14. Empyema, drain came out in the ambulance.
12 11:17 Amelia On my way. Someone put an occlusive dressing on, please.
12 12:02 Amelia New 14F drain is in, 600 mL of pus. Samples have gone down.
12 12:30 Samir Position is good on the film, lung is coming up.
11 7:50 Tom Morning. Flu swab in bay C is positive. Bay is closed to visitors, droplet precautions.
11 8:12 Grace Oseltamivir for the three contacts? I have it on the ward.
11 8:15 Amelia Yes please, 75 mg once daily for ten days. Bed 17 gets 30 mg, her eGFR is 28.
11 8:19 Grace [re 8:15] Done, all three charted.
11 16:40 Mei Bed 14: drain is swinging, 150 mL since lunch. He sat out for an hour.
10 7:47 Tom Morning. Bay C stays closed. Please no outliers from us today, the escalation wards are full.
10 9:22 Priya Culture from bed 14 grows Strep milleri. Sensitive to penicillin.
10 9:30 Amelia Then narrow to benzylpenicillin. @Grace any allergy on file?
10 9:34 Grace None, and he had amoxicillin in January without trouble.
10 15:05 Samir Does anyone have the old CT of bed 22? I have a nodule and nothing to compare it with.
10 15:21 Priya [re 15:05] Her daughter is bringing the disc at 5.
9 7:49 Tom Morning. Quiet night, no MET calls.
9 10:20 Amelia I put the NIV settings card into the files. Please start from there and ring me when the gas does not follow.
9 10:26 Mei {emoji:thumbs-up}
9 13:48 Samir Bed 22: the nodule was there four years ago, same size. No follow-up needed.
9 13:50 Amelia That is the best news of the week.
8 7:50 Tom Morning. Bay C is open again from noon.
8 8:25 Priya Bed 11 pulled out his NG tube. Third time.
8 8:33 Mei He swallows well when he sits upright, speech pathology is coming at 10.
8 10:41 Mei Cleared for a soft diet and thin fluids. The tube can stay out.
8 17:10 Grace Reminder: aminophylline levels go at 6 AM, before the dose. Two came back useless today.
7 8:30 Amelia I am on call this weekend. Ring, do not page, the tower is down again.
7 15:12 Priya Bed 5: 600 mL of haemoptysis, pulse 124, systolic 96. MET call is out.
7 15:14 Amelia Coming. Good lung up, two large cannulas, cross-match four.
7 15:52 Amelia He is in angiography. Thank you everybody, that was fast.
7 18:30 Samir Embolised, left bronchial artery. No blush at the end.
6 7:46 Tom Morning. Bed 5 is in ICU and talking. Debrief at 2 in the tutorial room, cake included.
6 11:05 Tom Bed 3 is ready for the sleep unit, they have no bed before Friday.
6 14:02 Mei On my way down, save me a piece.
6 15:02 Tom The roster for week 12 is in the files.
5 7:51 Tom Morning. 26 beds full. Pipework in bay A, portable oxygen for beds 1 to 4 until noon.
5 9:15 Grace Nobody gets IV pantoprazole until Thursday, the supplier is out. Oral or esomeprazole.
5 9:18 Priya Noted, I have two to change.
5 16:25 Amelia Bed 18 has decided against dialysis. Family knows. Palliative care sees her tomorrow at 9.
4 7:48 Tom Morning. Bed 4 is back from theatre with two drains.
4 11:47 Priya Bed 4, film before we remove the apical drain.
4 12:10 Samir Fully expanded. Go ahead.
4 14:10 Priya Drain is out, film after it is in the files. Small apical rim.
4 14:22 Amelia [re 14:10] Repeat at 8 PM, and 4 L of oxygen until then.
4 16:10 Priya [files audio_recording.wav]
4 20:31 Priya Rim is gone.
3 7:50 Tom Morning. Bed 5 comes back from ICU at 10. He asked whether there is any cake left.
3 8:44 Mei Bed 18 wants to see the garden. Can I take her down with a portable cylinder?
3 8:46 Amelia Please do. 2 L will last you more than an hour.
3 16:33 Grace Bed 5 goes home on tranexamic acid, 1 g three times daily until Friday. Not longer.
2 7:47 Tom Morning. New in bed 12: Harold Finchley, COPD, from ED at 4 AM.
2 8:20 Amelia He is allergic to penicillin, real anaphylaxis in 2019. Doxycycline and prednisolone 50 mg are charted.
2 9:33 Mei I put the inhaler technique sheet into the files. Bed 12 has been using his upside down.
2 15:40 Priya Bed 12 gas on 2 L: pH 7.36, pCO₂ 54. That is his normal.
1 7:49 Tom Morning. 28 of 28. Bed 9 goes home tomorrow if transport is kind.
1 10:18 Grace Bed 9 has a month of everything in the bag, the list for the GP is printed.
1 13:05 Samir Scanner 2 is back, CTs can go in the afternoon again.
1 17:52 Priya Bed 12 is more tired than yesterday, sats 89 % on 2 L. I handed him over as the one to watch.
1 17:56 Amelia Agreed. Gas if he gets drowsy, and no more than 92 %.
0 7:48 Tom Morning all. Bed 12 had a rough night, now on 4 L to hold SpO₂ at 90 %.
0 7:49 Tom Bed 9 is ready to go home, waiting on transport.
0 7:58 Priya [case icu-outreach:118]
0 8:02 Amelia [re 7:48] With him now. Aim for 88 to 92 %, repeat gas at 8:30.
0 8:11 Samir [files Chest film.jpg + Gas 0755.pdf] New right lower zone change on the mobile film.
0 8:19 Grace [patient harold-finchley]
0 8:26 Mei @Amelia chest physio done, sats 91 %. Can he stay upright for the transfer?
`
