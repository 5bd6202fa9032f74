;; Sums up weighted samples, four at once.
(module
  (memory (export "memory") 1)

  ;; Each value up to `end` takes the next row of weights, `taps` bytes long; `firsts` tells where in the part its
  ;; samples begin.
  (func (export "weigh")
    (param $firsts i32) (param $weights i32) (param $taps i32) (param $part i32) (param $output i32) (param $end i32)
    (local $samples i32) (local $row i32) (local $even v128) (local $odd v128)
    (loop $next
      (local.set $samples (i32.add (local.get $part) (i32.load (local.get $firsts))))
      (local.set $row (i32.add (local.get $weights) (local.get $taps)))
      (local.set $even (v128.const f32x4 0 0 0 0))
      (local.set $odd (v128.const f32x4 0 0 0 0))
      (loop $more
        (local.set $even
          (f32x4.add (local.get $even)
            (f32x4.mul (v128.load (local.get $samples)) (v128.load (local.get $weights)))))
        (local.set $odd
          (f32x4.add (local.get $odd)
            (f32x4.mul (v128.load offset=16 (local.get $samples)) (v128.load offset=16 (local.get $weights)))))
        (local.set $samples (i32.add (local.get $samples) (i32.const 32)))
        (local.set $weights (i32.add (local.get $weights) (i32.const 32)))
        (br_if $more (i32.lt_u (local.get $weights) (local.get $row))))
      (local.set $even (f32x4.add (local.get $even) (local.get $odd)))
      (f32.store (local.get $output)
        (f32.add
          (f32.add (f32x4.extract_lane 0 (local.get $even)) (f32x4.extract_lane 1 (local.get $even)))
          (f32.add (f32x4.extract_lane 2 (local.get $even)) (f32x4.extract_lane 3 (local.get $even)))))
      (local.set $firsts (i32.add (local.get $firsts) (i32.const 4)))
      (local.set $output (i32.add (local.get $output) (i32.const 4)))
      (br_if $next (i32.lt_u (local.get $output) (local.get $end)))))
)
