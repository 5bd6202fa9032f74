;; Samples are bytes, their shares whole numbers of 1/256, and four of each make one.
(module
  (memory (export "memory") 1)

  ;; Mixes a row, up to `end`, of four that stand `stride` apart. Each pair of shares is one word.
  (func (export "mixRows")
    (param $rows i32) (param $stride i32) (param $upper i32) (param $lower i32) (param $mixed i32) (param $end i32)
    (local $first v128) (local $second v128) (local $third v128) (local $fourth v128)
    (local $uppers v128) (local $lowers v128)
    (local.set $uppers (i32x4.splat (local.get $upper)))
    (local.set $lowers (i32x4.splat (local.get $lower)))
    (loop $next
      (local.set $first (v128.load (local.get $rows)))
      (local.set $second (v128.load (i32.add (local.get $rows) (local.get $stride))))
      (local.set $third (v128.load (i32.add (local.get $rows) (i32.shl (local.get $stride) (i32.const 1)))))
      (local.set $fourth (v128.load (i32.add (local.get $rows) (i32.mul (local.get $stride) (i32.const 3)))))
      (v128.store (local.get $mixed)
        (i8x16.narrow_i16x8_u
          (call $mixPairs
            (i8x16.shuffle 0 16 1 17 2 18 3 19 4 20 5 21 6 22 7 23 (local.get $first) (local.get $second))
            (i8x16.shuffle 0 16 1 17 2 18 3 19 4 20 5 21 6 22 7 23 (local.get $third) (local.get $fourth))
            (local.get $uppers) (local.get $lowers))
          (call $mixPairs
            (i8x16.shuffle 8 24 9 25 10 26 11 27 12 28 13 29 14 30 15 31 (local.get $first) (local.get $second))
            (i8x16.shuffle 8 24 9 25 10 26 11 27 12 28 13 29 14 30 15 31 (local.get $third) (local.get $fourth))
            (local.get $uppers) (local.get $lowers))))
      (local.set $rows (i32.add (local.get $rows) (i32.const 16)))
      (local.set $mixed (i32.add (local.get $mixed) (i32.const 16)))
      (br_if $next (i32.lt_u (local.get $mixed) (local.get $end)))))

  (func $mixPairs
    (param $upper v128) (param $lower v128) (param $uppers v128) (param $lowers v128) (result v128)
    (i16x8.narrow_i32x4_s
      (call $round (i32x4.add
        (i32x4.dot_i16x8_s (i16x8.extend_low_i8x16_u (local.get $upper)) (local.get $uppers))
        (i32x4.dot_i16x8_s (i16x8.extend_low_i8x16_u (local.get $lower)) (local.get $lowers))))
      (call $round (i32x4.add
        (i32x4.dot_i16x8_s (i16x8.extend_high_i8x16_u (local.get $upper)) (local.get $uppers))
        (i32x4.dot_i16x8_s (i16x8.extend_high_i8x16_u (local.get $lower)) (local.get $lowers))))))

  ;; Draws samples, up to `end`, each of four neighbours: `places` tells where the first of them stands.
  (func (export "mixColumns") (param $places i32) (param $shares i32) (param $drawn i32) (param $end i32)
    (local $left v128) (local $right v128)
    (loop $next
      (local.set $left (call $mixTwo (local.get $places) (local.get $shares)))
      (local.set $right
        (call $mixTwo (i32.add (local.get $places) (i32.const 8)) (i32.add (local.get $shares) (i32.const 16))))
      (local.set $left
        (i16x8.narrow_i32x4_s
          (call $round (i32x4.add
            (i8x16.shuffle 0 1 2 3 8 9 10 11 16 17 18 19 24 25 26 27 (local.get $left) (local.get $right))
            (i8x16.shuffle 4 5 6 7 12 13 14 15 20 21 22 23 28 29 30 31 (local.get $left) (local.get $right))))
          (local.get $left)))
      (v128.store32_lane 0 (local.get $drawn) (i8x16.narrow_i16x8_u (local.get $left) (local.get $left)))
      (local.set $places (i32.add (local.get $places) (i32.const 16)))
      (local.set $shares (i32.add (local.get $shares) (i32.const 32)))
      (local.set $drawn (i32.add (local.get $drawn) (i32.const 4)))
      (br_if $next (i32.lt_u (local.get $drawn) (local.get $end)))))

  ;; The halves of two samples.
  (func $mixTwo (param $places i32) (param $shares i32) (result v128)
    (i32x4.dot_i16x8_s
      (v128.load (local.get $shares))
      (i16x8.extend_low_i8x16_u
        (v128.load32_lane 1 (i32.load offset=4 (local.get $places))
          (v128.load32_zero (i32.load (local.get $places)))))))

  (func $round (param $sums v128) (result v128)
    (i32x4.shr_s (i32x4.add (local.get $sums) (v128.const i32x4 128 128 128 128)) (i32.const 8)))
)
