;; Mixes films by tables. Two rows of luma and those of their blue and red chroma lie `stride` apart.
(module
  (import "tables" "levels" (global $levels i32))
  (import "tables" "redOfCr" (global $redOfCr i32))
  (import "tables" "greenOfCr" (global $greenOfCr i32))
  (import "tables" "greenOfCb" (global $greenOfCb i32))
  (import "tables" "blueOfCb" (global $blueOfCb i32))
  (import "luma" "red" (global $redLuma i32))
  (import "luma" "green" (global $greenLuma i32))
  (import "luma" "blue" (global $blueLuma i32))
  (import "luma" "start" (global $lumaStart i32))
  (import "grey" "red" (global $redGrey f64))
  (import "grey" "green" (global $greenGrey f64))
  (import "grey" "blue" (global $blueGrey f64))
  (import "chroma" "cb" (global $cbUnit f64))
  (import "chroma" "cr" (global $crUnit f64))
  ;; Room for rows of 48,000 pixels. It begins with what each pair of codes comes to.
  (memory (export "memory") 8)

  ;; Takes eight columns at once, up to `end`. The result takes the place of the film below.
  (func (export "mixRows") (param $below i32) (param $above i32) (param $stride i32) (param $end i32)
    (local $belowChroma i32) (local $aboveChroma i32)
    (local $redBelow v128) (local $greenBelow v128) (local $blueBelow v128)
    (local $redAbove v128) (local $greenAbove v128) (local $blueAbove v128)
    (local $upperRed v128) (local $upperGreen v128) (local $upperBlue v128)
    (local $lowerRed v128) (local $lowerGreen v128) (local $lowerBlue v128)
    (local.set $belowChroma (i32.add (local.get $below) (i32.shl (local.get $stride) (i32.const 1))))
    (local.set $aboveChroma (i32.add (local.get $above) (i32.shl (local.get $stride) (i32.const 1))))
    (loop $next
      (call $colors (local.get $below) (local.get $belowChroma) (local.get $stride))
      (local.set $blueBelow) (local.set $greenBelow) (local.set $redBelow)
      (call $colors (local.get $above) (local.get $aboveChroma) (local.get $stride))
      (local.set $blueAbove) (local.set $greenAbove) (local.set $redAbove)
      (local.set $upperRed (call $mixUpper (local.get $redBelow) (local.get $redAbove)))
      (local.set $upperGreen (call $mixUpper (local.get $greenBelow) (local.get $greenAbove)))
      (local.set $upperBlue (call $mixUpper (local.get $blueBelow) (local.get $blueAbove)))
      (local.set $lowerRed (call $mixLower (local.get $redBelow) (local.get $redAbove)))
      (local.set $lowerGreen (call $mixLower (local.get $greenBelow) (local.get $greenAbove)))
      (local.set $lowerBlue (call $mixLower (local.get $blueBelow) (local.get $blueAbove)))
      (v128.store64_lane 0 (local.get $below)
        (call $luma (local.get $upperRed) (local.get $upperGreen) (local.get $upperBlue)))
      (v128.store64_lane 0 (i32.add (local.get $below) (local.get $stride))
        (call $luma (local.get $lowerRed) (local.get $lowerGreen) (local.get $lowerBlue)))
      (call $storeChroma (local.get $belowChroma) (local.get $stride)
        (call $sumSquares (local.get $upperRed) (local.get $lowerRed))
        (call $sumSquares (local.get $upperGreen) (local.get $lowerGreen))
        (call $sumSquares (local.get $upperBlue) (local.get $lowerBlue)))
      (local.set $belowChroma (i32.add (local.get $belowChroma) (i32.const 4)))
      (local.set $aboveChroma (i32.add (local.get $aboveChroma) (i32.const 4)))
      (local.set $above (i32.add (local.get $above) (i32.const 8)))
      (local.set $below (i32.add (local.get $below) (i32.const 8)))
      (br_if $next (i32.lt_u (local.get $below) (local.get $end)))))

  ;; The codes of red, green and blue, each for eight pixels of the upper row and eight of the lower one.
  (func $colors (param $luma i32) (param $cb i32) (param $stride i32) (result v128 v128 v128)
    (local $cr i32) (local $lower i32)
    (local $first v128) (local $second v128) (local $third v128) (local $fourth v128)
    (local.set $cr (i32.add (local.get $cb) (local.get $stride)))
    (local.set $lower (i32.add (local.get $luma) (local.get $stride)))
    (local.set $first (call $lookUp (global.get $levels) (local.get $luma)))
    (local.set $second (call $lookUp (global.get $levels) (i32.add (local.get $luma) (i32.const 4))))
    (local.set $third (call $lookUp (global.get $levels) (local.get $lower)))
    (local.set $fourth (call $lookUp (global.get $levels) (i32.add (local.get $lower) (i32.const 4))))
    (call $codes (local.get $first) (local.get $second) (local.get $third) (local.get $fourth)
      (call $lookUp (global.get $redOfCr) (local.get $cr)))
    (call $codes (local.get $first) (local.get $second) (local.get $third) (local.get $fourth)
      (i32x4.add
        (call $lookUp (global.get $greenOfCr) (local.get $cr))
        (call $lookUp (global.get $greenOfCb) (local.get $cb))))
    (call $codes (local.get $first) (local.get $second) (local.get $third) (local.get $fourth)
      (call $lookUp (global.get $blueOfCb) (local.get $cb))))

  ;; What a table of words holds for four bytes.
  (func $lookUp (param $words i32) (param $at i32) (result v128)
    (v128.load32_lane 3 (i32.add (local.get $words) (i32.shl (i32.load8_u offset=3 (local.get $at)) (i32.const 2)))
      (v128.load32_lane 2 (i32.add (local.get $words) (i32.shl (i32.load8_u offset=2 (local.get $at)) (i32.const 2)))
        (v128.load32_lane 1 (i32.add (local.get $words) (i32.shl (i32.load8_u offset=1 (local.get $at)) (i32.const 2)))
          (v128.load32_zero (i32.add (local.get $words) (i32.shl (i32.load8_u (local.get $at)) (i32.const 2))))))))

  ;; Levels come in 1/4096; those beyond black and white are cut off.
  (func $codes
    (param $first v128) (param $second v128) (param $third v128) (param $fourth v128) (param $chroma v128)
    (result v128) (local $left v128) (local $right v128)
    (local.set $left (i8x16.shuffle 0 1 2 3 0 1 2 3 4 5 6 7 4 5 6 7 (local.get $chroma) (local.get $chroma)))
    (local.set $right
      (i8x16.shuffle 8 9 10 11 8 9 10 11 12 13 14 15 12 13 14 15 (local.get $chroma) (local.get $chroma)))
    (i8x16.narrow_i16x8_u
      (i16x8.narrow_i32x4_s
        (i32x4.shr_s (i32x4.add (local.get $first) (local.get $left)) (i32.const 12))
        (i32x4.shr_s (i32x4.add (local.get $second) (local.get $right)) (i32.const 12)))
      (i16x8.narrow_i32x4_s
        (i32x4.shr_s (i32x4.add (local.get $third) (local.get $left)) (i32.const 12))
        (i32x4.shr_s (i32x4.add (local.get $fourth) (local.get $right)) (i32.const 12)))))

  (func $mixUpper (param $below v128) (param $above v128) (result v128)
    (call $mixPairs
      (i8x16.shuffle 0 16 1 17 2 18 3 19 4 20 5 21 6 22 7 23 (local.get $above) (local.get $below))))

  (func $mixLower (param $below v128) (param $above v128) (result v128)
    (call $mixPairs
      (i8x16.shuffle 8 24 9 25 10 26 11 27 12 28 13 29 14 30 15 31 (local.get $above) (local.get $below))))

  (func $mixPairs (param $pairs v128) (result v128)
    (v128.load16_lane 7 (i32.shl (i16x8.extract_lane_u 7 (local.get $pairs)) (i32.const 1))
      (v128.load16_lane 6 (i32.shl (i16x8.extract_lane_u 6 (local.get $pairs)) (i32.const 1))
        (v128.load16_lane 5 (i32.shl (i16x8.extract_lane_u 5 (local.get $pairs)) (i32.const 1))
          (v128.load16_lane 4 (i32.shl (i16x8.extract_lane_u 4 (local.get $pairs)) (i32.const 1))
            (v128.load16_lane 3 (i32.shl (i16x8.extract_lane_u 3 (local.get $pairs)) (i32.const 1))
              (v128.load16_lane 2 (i32.shl (i16x8.extract_lane_u 2 (local.get $pairs)) (i32.const 1))
                (v128.load16_lane 1 (i32.shl (i16x8.extract_lane_u 1 (local.get $pairs)) (i32.const 1))
                  (v128.load16_splat (i32.shl (i16x8.extract_lane_u 0 (local.get $pairs)) (i32.const 1)))))))))))

  ;; Of eight pixels, whose codes come in 1/256.
  (func $luma (param $red v128) (param $green v128) (param $blue v128) (result v128)
    (call $bytes
      (call $lumaOfFour (local.get $red) (local.get $green) (local.get $blue))
      (call $lumaOfFour
        (call $last (local.get $red)) (call $last (local.get $green)) (call $last (local.get $blue)))))

  (func $lumaOfFour (param $red v128) (param $green v128) (param $blue v128) (result v128)
    (i32x4.shr_u
      (i32x4.add
        (i32x4.add
          (i32x4.extmul_low_i16x8_u (local.get $red) (i16x8.splat (global.get $redLuma)))
          (i32x4.extmul_low_i16x8_u (local.get $green) (i16x8.splat (global.get $greenLuma))))
        (i32x4.add
          (i32x4.extmul_low_i16x8_u (local.get $blue) (i16x8.splat (global.get $blueLuma)))
          (i32x4.splat (global.get $lumaStart))))
      (i32.const 22)))

  (func $bytes (param $first v128) (param $second v128) (result v128)
    (local.set $first (i16x8.narrow_i32x4_s (local.get $first) (local.get $second)))
    (i8x16.narrow_i16x8_u (local.get $first) (local.get $first)))

  (func $last (param $samples v128) (result v128)
    (i8x16.shuffle 8 9 10 11 12 13 14 15 8 9 10 11 12 13 14 15 (local.get $samples) (local.get $samples)))

  ;; Of two columns and two rows each.
  (func $sumSquares (param $upper v128) (param $lower v128) (result v128)
    (i32x4.add
      (i32x4.extadd_pairwise_i16x8_u (local.get $upper))
      (i32x4.extadd_pairwise_i16x8_u (local.get $lower))))

  (func $storeChroma
    (param $cb i32) (param $stride i32) (param $reds v128) (param $greens v128) (param $blues v128)
    (local $left v128) (local $right v128)
    (local.set $left (call $greys (local.get $reds) (local.get $greens) (local.get $blues)))
    (local.set $right
      (call $greys (call $last (local.get $reds)) (call $last (local.get $greens)) (call $last (local.get $blues))))
    (v128.store32_lane 0 (local.get $cb)
      (call $chroma (local.get $blues) (local.get $left) (local.get $right) (global.get $cbUnit)))
    (v128.store32_lane 0 (i32.add (local.get $cb) (local.get $stride))
      (call $chroma (local.get $reds) (local.get $left) (local.get $right) (global.get $crUnit))))

  ;; Of the first two.
  (func $greys (param $reds v128) (param $greens v128) (param $blues v128) (result v128)
    (f64x2.add
      (f64x2.add
        (f64x2.mul (f64x2.convert_low_i32x4_u (local.get $reds)) (f64x2.splat (global.get $redGrey)))
        (f64x2.mul (f64x2.convert_low_i32x4_u (local.get $greens)) (f64x2.splat (global.get $greenGrey))))
      (f64x2.mul (f64x2.convert_low_i32x4_u (local.get $blues)) (f64x2.splat (global.get $blueGrey)))))

  (func $chroma (param $colors v128) (param $left v128) (param $right v128) (param $unit f64) (result v128)
    (call $bytes
      (i8x16.shuffle 0 1 2 3 4 5 6 7 16 17 18 19 20 21 22 23
        (call $chromaOfTwo (local.get $colors) (local.get $left) (local.get $unit))
        (call $chromaOfTwo (call $last (local.get $colors)) (local.get $right) (local.get $unit)))
      (v128.const i64x2 0 0)))

  (func $chromaOfTwo (param $colors v128) (param $greys v128) (param $unit f64) (result v128)
    (i32x4.trunc_sat_f64x2_u_zero
      (f64x2.add
        (f64x2.splat (f64.const 128.5))
        (f64x2.mul
          (f64x2.sub (f64x2.convert_low_i32x4_u (local.get $colors)) (local.get $greys))
          (f64x2.splat (local.get $unit))))))
)
