function(add_resources target)
endfunction()
